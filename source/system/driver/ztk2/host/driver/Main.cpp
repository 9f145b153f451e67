#include <cstdio>

int main()
{
    std::puts ("ZTK2System: no cards yet.");
    return 0;
}
