// A file of its own, so that a new date compiles nothing else.
namespace qelt
{

const char* getBuildDate()      { return QELT_BUILD_DATE; }

} // namespace qelt
