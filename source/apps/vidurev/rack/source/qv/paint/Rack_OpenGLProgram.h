#pragma once

#include "paint/Rack_OpenGLUtils.h"

/** A program on the graphics card, and the buffer that all of them stream their vertices through. */
class Rack_OpenGLProgram
{
public:
    struct Sources
    {
        const char* name;
        const char* vertex;
        const char* fragment;
        bool final = false; ///< else they are written for the oldest shaders, and the toolkit translates them
    };

    Rack_OpenGLProgram (const Sources&, GLuint vertexBuffer, size_t vertexBufferSize);
    virtual ~Rack_OpenGLProgram() = default;

    /** False when the card's driver doesn't take the program. */
    virtual bool Initialize (juce::OpenGLContext&);
    virtual void Shutdown (juce::OpenGLContext&);

    /** What the driver said then, on one line. */
    const juce::String& GetProblem() const { return problem; }

protected:
    GLint attribute (const char* attributeName) const;
    GLint uniform (const char* uniformName) const;

    /** Copies vertices into the shared buffer, which must be bound. The card goes on with what it had before. */
    static void stream (GLenum target, const void* data, size_t bytes);

    /** Tells the shader of an attribute made of floats, while this lives. */
    class StAttribute
    {
    public:
        StAttribute (GLint location, GLint floats, GLsizei stride, size_t offset);
        StAttribute (GLint location, GLint size, GLenum type, bool isFraction, GLsizei stride, size_t offset);
        ~StAttribute();

    private:
        const GLint location;
    };

    const GLuint vertexBuffer;
    const size_t vertexBufferSize;
    GLuint program = 0;

private:
    GLuint compile (GLenum kind, const juce::String& source);
    bool fail (const char* step, const std::vector<char>& log);

    const Sources code;
    GLuint vertexShader = 0, fragmentShader = 0;
    juce::String problem;

    JUCE_DECLARE_NON_COPYABLE (Rack_OpenGLProgram)
};
