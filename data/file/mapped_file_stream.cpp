#include "data/file/mapped_file_stream.h"
#include "data/file/system_path.h"
#include "foundation/text/format.h"
#include "platform/error.h"

void ZMappedFileStream::Open(const ZString& path)
{
    Close();
    using Step = platform::MappedFile::Step;
    int error;
    const Step failed = m_mapping.Open(ToSystemPath(path), error);
    if (failed != Step::None) {
        const char* pattern = failed == Step::Open ? "Could not open file {0} for mapping. Error: {1}"
            : failed == Step::Size                 ? "Could not retrieve size of file {0} for mapping. Error: {1}"
                                                   : "Could not create file mapping for {0}. Error: {1}";
        throw ZException(ZFormat(pattern, path, platform::ErrorText(error)));
    }
    m_bytes.Attach(m_mapping.GetData(), m_mapping.GetSize());
}

void ZMappedFileStream::Close()
{
    m_bytes.FreeBuffer();
    m_mapping.Close();
}
