/*
 * Compiles and links a pair of shaders and gives the programs built on it their common tools:
 * looking up variables, filling a buffer and describing vertex attributes. Initialize has to
 * succeed before a lookup makes sense, and Shutdown gives back whatever Initialize had made, even
 * if it stopped halfway. The vertex buffer comes from outside and isn't deleted here.
 */
#include "paint/Rack_OpenGLProgram.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

Rack_OpenGLProgram::Rack_OpenGLProgram (const Sources& s, GLuint buffer, size_t bufferSize)
    : vertexBuffer (buffer), vertexBufferSize (bufferSize), code (s)
{
}

// Returns false in every case, so that a caller can return it directly. Only the first problem is
// kept: if both shaders fail, the message is about the vertex shader.
bool Rack_OpenGLProgram::fail (const char* step, const std::vector<char>& log)
{
    CheckAndClearGLError();

    const auto lines = juce::StringArray::fromLines (juce::String::fromUTF8 (log.data()).trim());
    if (problem.isEmpty())
        problem << code.name << " can't be " << step << ": " << lines.joinIntoString ("; ");
    return false;
}

GLuint Rack_OpenGLProgram::compile (GLenum kind, const juce::String& source)
{
    const GLuint shader = glCreateShader (kind);
    const GLchar* text = source.toRawUTF8();
    glShaderSource (shader, 1, &text, nullptr);
    glCompileShader (shader);

    GLint compiled = GL_FALSE;
    glGetShaderiv (shader, GL_COMPILE_STATUS, &compiled);
    if (compiled != GL_FALSE)
        return shader;

    // The log starts out as zeros and one byte is held back, so the text always ends.
    std::vector<char> log (2000);
    glGetShaderInfoLog (shader, static_cast<GLsizei> (log.size()) - 1, nullptr, log.data());
    fail ("compiled", log);
    glDeleteShader (shader);
    return 0;
}

bool Rack_OpenGLProgram::Initialize (juce::OpenGLContext&)
{
    const juce::String vertex (code.vertex), fragment (code.fragment);
    // Sources marked final are compiled as they stand; the others use the older attribute and
    // varying, which JUCE's helper translates where needed.
    vertexShader = compile (GL_VERTEX_SHADER,
                            code.final ? vertex : juce::OpenGLHelpers::translateVertexShaderToV3 (vertex));
    fragmentShader =
        compile (GL_FRAGMENT_SHADER,
                 code.final ? fragment : juce::OpenGLHelpers::translateFragmentShaderToV3 (fragment));
    if (vertexShader == 0 || fragmentShader == 0)
        return false;

    program = glCreateProgram();
    glAttachShader (program, vertexShader);
    glAttachShader (program, fragmentShader);
    glLinkProgram (program);

    GLint linked = GL_FALSE;
    glGetProgramiv (program, GL_LINK_STATUS, &linked);
    if (linked != GL_FALSE)
        return true;

    std::vector<char> log (2000);
    glGetProgramInfoLog (program, static_cast<GLsizei> (log.size()) - 1, nullptr, log.data());
    return fail ("linked", log);
}

void Rack_OpenGLProgram::Shutdown (juce::OpenGLContext&)
{
    // Each name is set to 0 as it is taken, so a second call deletes nothing twice.
    for (auto* shader : { &vertexShader, &fragmentShader })
        if (const GLuint name = std::exchange (*shader, 0))
            glDeleteShader (name);

    if (const GLuint name = std::exchange (program, 0))
        glDeleteProgram (name);
}

GLint Rack_OpenGLProgram::attribute (const char* name) const { return glGetAttribLocation (program, name); }
GLint Rack_OpenGLProgram::uniform (const char* name) const { return glGetUniformLocation (program, name); }

void Rack_OpenGLProgram::stream (GLenum target, const void* data, size_t bytes)
{
    // Discarding the old contents spares waiting for draws that still read them. The buffer has to
    // be bound to the target already and be at least this large.
    if (auto* mapped = glMapBufferRange (target, 0, static_cast<GLsizeiptr> (bytes),
                                         GL_MAP_INVALIDATE_BUFFER_BIT | GL_MAP_WRITE_BIT))
    {
        std::memcpy (mapped, data, bytes);
        glUnmapBuffer (target);
    }
}

Rack_OpenGLProgram::StAttribute::StAttribute (GLint l, GLint floats, GLsizei stride, size_t offset)
    : StAttribute (l, floats, GL_FLOAT, false, stride, offset)
{
}

Rack_OpenGLProgram::StAttribute::StAttribute (GLint l, GLint size, GLenum type, bool isFraction,
                                              GLsizei stride, size_t offset)
    : location (l)
{
    // A name that the linked shader doesn't use has the location -1, and is passed over here and
    // in the destructor.
    if (location < 0)
        return;

    // The offset counts from the start of the buffer bound to GL_ARRAY_BUFFER at this moment, so
    // that has to be bound first.
    glVertexAttribPointer (static_cast<GLuint> (location), size, type, isFraction ? GL_TRUE : GL_FALSE,
                           stride, reinterpret_cast<const void*> (offset));
    glEnableVertexAttribArray (static_cast<GLuint> (location));
}

Rack_OpenGLProgram::StAttribute::~StAttribute()
{
    if (location >= 0)
        glDisableVertexAttribArray (static_cast<GLuint> (location));
}
