/** Where compilers register what is to be destroyed when a program ends: here nothing is.

    A host ends whenever its user likes, while this library's threads tell him something, wait for a timer or start. They
    go on until the process is gone, so all that they use stays, too. What has to be done at the end asks for atProgramEnd().
*/
extern "C" __attribute__ ((visibility ("hidden"))) int __cxa_atexit (void (*) (void*), void*, void*) noexcept
{
    return 0;
}
