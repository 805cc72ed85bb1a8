#pragma once

// A test fails when a boundary (Guard) drops an exception, on whatever thread: else a control whose handler or painting
// throws would pass. While one of these exists, drops are counted instead.
class ExpectedDrops {
public:
    ExpectedDrops();
    ~ExpectedDrops();
    ExpectedDrops(const ExpectedDrops&) = delete;
    ExpectedDrops& operator=(const ExpectedDrops&) = delete;

    int GetCount() const;

private:
    const int m_countBefore;
};
