#include "engine/render/graphics.h"

#include "engine/log.h"

#include <GLES3/gl3.h>
#include <SDL.h>

#include <cstddef>

namespace {
// Positions turn into the view's; the depth test is never used, so z only has to lie in front of the eye.
constexpr const char* kVertexShader = R"(#version 300 es
uniform vec3 eye;
uniform bool isPerspective;
uniform vec2 turn;  // cosine and sine of the view's rotation
uniform vec2 scale; // 1 / half of what is seen
uniform float up;   // 1, or -1 for a texture, which has its first row on top
in vec3 position; in vec2 uv; in vec4 color; in vec4 glow;
out vec2 inPicture; out vec4 tint; out vec4 addedLight;
void main() {
    vec3 fromEye = position - eye;
    // Turned back by the view's rotation.
    vec2 turned = vec2(fromEye.x * turn.x + fromEye.y * turn.y, fromEye.y * turn.x - fromEye.x * turn.y);
    float distance = isPerspective ? fromEye.z : 1.0; // what is farther away gets smaller: the card divides by it
    gl_Position = vec4(turned * scale * vec2(1.0, up), 0.0, distance);
    inPicture = uv; tint = color; addedLight = glow;
})";
constexpr const char* kHead = R"(#version 300 es
precision highp float; // a processor that draws by itself has no half precision, and imitates it at twice the time
uniform sampler2D picture; uniform sampler2D second;
uniform vec2 pixelSize; uniform vec2 firstPixel; // in a texture of the whole screen
in vec2 inPicture; in vec4 tint; in vec4 addedLight;
out vec4 result;
const float kSharper = -0.5; // a half-way step towards the next larger size of a picture keeps thin ink lines crisp
)";
constexpr const char* kFragmentShaders[] = {
    "void main() { vec4 c = texture(picture, inPicture, kSharper); result = c * tint + addedLight * c.a; }",
    R"(void main() {
        vec4 c = texture(picture, inPicture, kSharper) * tint;
        vec3 bright = texture(second, gl_FragCoord.xy * pixelSize + firstPixel).rgb;
        const float day = 120.0 / 255.0;
        // A lamp only fills what a colour lacks of being bright, so no number of them bleaches it, and ink stays black.
        float lacking = 1.0 - max(c.r, max(c.g, c.b)) / max(c.a, 0.004);
        vec3 lamps = max(bright - day, 0.0) / (1.0 - day);
        result = vec4(c.rgb * min(bright / day, 1.0) * (1.0 + lamps * lacking), c.a);
    })",
    R"(void main() {
        vec4 push = texture(second, inPicture);
        result = texture(picture, inPicture + (push.rg - 0.5 * push.a) * vec2(0.1, -0.1)) * tint;
    })",
};
enum Program { kPlain, kLit, kDistorted };
constexpr const char* kInputs[] = {"position", "uv", "color", "glow"};

struct ProgramState {
    GLuint handle = 0;
    GLint eye, isPerspective, turn, scale, up, pixelSize, firstPixel;
};
std::array<ProgramState, 3> programs;
GLuint fullSizeSampler; // reads no smaller sizes of a texture
Ref<Texture> whiteTexture;
GLuint targetBuffer = 0; // the frame buffer that is drawn into
bool intoTexture = false;
int targetWidth = 1, targetHeight = 1;

GLuint Compile(GLenum kind, std::initializer_list<const char*> sources) {
    GLuint shader = glCreateShader(kind);
    glShaderSource(shader, GLsizei(sources.size()), sources.begin(), nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (!good) {
        char text[500] = "";
        glGetShaderInfoLog(shader, sizeof text, nullptr, text);
        LogError("The graphics card refuses a shader: ", text);
    }
    return shader;
}

// Looks up where the program takes its values from, for SetView.
void FindInputs(ProgramState& program) {
    program.eye = glGetUniformLocation(program.handle, "eye");
    program.isPerspective = glGetUniformLocation(program.handle, "isPerspective");
    program.turn = glGetUniformLocation(program.handle, "turn");
    program.scale = glGetUniformLocation(program.handle, "scale");
    program.up = glGetUniformLocation(program.handle, "up");
    program.pixelSize = glGetUniformLocation(program.handle, "pixelSize");
    program.firstPixel = glGetUniformLocation(program.handle, "firstPixel");
}

// Says from which texture units a program takes its two pictures. UsePaint binds them there.
void SetTextureUnits(const ProgramState& program) {
    glUseProgram(program.handle);
    glUniform1i(glGetUniformLocation(program.handle, "picture"), 0);
    glUniform1i(glGetUniformLocation(program.handle, "second"), 1);
}

// Makes a program for the graphics card. All have the same vertex shader, and differ in how they colour pixels.
void MakeProgram(ProgramState& program, const char* fragmentShader) {
    GLuint vertex = Compile(GL_VERTEX_SHADER, {kVertexShader});
    GLuint fragment = Compile(GL_FRAGMENT_SHADER, {kHead, fragmentShader});
    program.handle = glCreateProgram();
    glAttachShader(program.handle, vertex);
    glAttachShader(program.handle, fragment);
    for (GLuint i = 0; i < std::size(kInputs); ++i) glBindAttribLocation(program.handle, i, kInputs[i]);
    glLinkProgram(program.handle);
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    FindInputs(program);
    SetTextureUnits(program);
}

void Bind(GLenum unit, Texture* texture) {
    glActiveTexture(unit);
    glBindTexture(GL_TEXTURE_2D, (texture ? texture : whiteTexture.Get())->Handle());
}

// Lets the card read the corners where the painter has them: a buffer would take fresh memory for each picture.
void UseVertices(const Vertex* vertices) {
    auto input = [vertices](GLuint index, GLint count, GLenum type, bool normalized, size_t offset) {
        glVertexAttribPointer(index, count, type, normalized, sizeof(Vertex),
                              reinterpret_cast<const char*>(vertices) + offset);
    };
    // Numbered as in kInputs.
    input(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
    input(1, 2, GL_FLOAT, false, offsetof(Vertex, uv));
    input(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
    input(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, glow));
}

// Textures begin with their upper row, the window with its lower one. So a shader is told which way is up, and how it
// gets from a pixel to the same one in the texture with the light: `pixelSize` for each, from `firstPixel` on.
void SetRows(const ProgramState& program) {
    const float pixelWidth = 1 / float(targetWidth), pixelHeight = 1 / float(targetHeight);
    if (intoTexture) {
        glUniform1f(program.up, -1);
        glUniform2f(program.pixelSize, pixelWidth, pixelHeight);
        glUniform2f(program.firstPixel, 0, 0);
    } else {
        glUniform1f(program.up, 1);
        glUniform2f(program.pixelSize, pixelWidth, -pixelHeight);
        glUniform2f(program.firstPixel, 0, 1);
    }
}

// Tells a shader from where the picture is seen.
void SetView(const ProgramState& program, const View& view) {
    const float angle = view.rotation * kDegrees;
    glUseProgram(program.handle);
    glUniform3f(program.eye, view.eye.x, view.eye.y, view.eye.z);
    glUniform1i(program.isPerspective, view.isPerspective);
    glUniform2f(program.turn, std::cos(angle), std::sin(angle));
    glUniform2f(program.scale, 1 / view.half.x, 1 / view.half.y);
    SetRows(program);
}

Program ProgramOf(Shader shader) {
    if (shader == Shader::TorvexLit) return kLit;
    if (shader == Shader::Distortion) return kDistorted;
    return kPlain;
}

// Lets the card draw with this shader and these pictures from now on.
void UsePaint(const Painter::Paint& paint) {
    const Program program = ProgramOf(paint.shader);
    glUseProgram(programs[program].handle);
    if (program != kPlain) Bind(GL_TEXTURE1, paint.second); // the plain shader doesn't read a second picture
    Bind(GL_TEXTURE0, paint.texture);
    glBindSampler(0, paint.isFullSize ? fullSizeSampler : 0);
    if (paint.isSolid)
        glDisable(GL_BLEND);
    else
        glEnable(GL_BLEND);
}

// Returns the row that a texture has at this height of the picture. Its rows count from the top.
int RowInTexture(int height) {
    return targetHeight - height;
}

// Returns the row at this height in what is drawn into. The rows of the window count from the bottom.
int RowInTarget(int height) {
    return intoTexture ? RowInTexture(height) : height;
}

// From now on nothing is drawn outside of this part of the picture, which is in pixels from the bottom left.
void Clip(const std::optional<Rect>& clip) {
    if (!clip) {
        glDisable(GL_SCISSOR_TEST);
        return;
    }
    const int left = Round(clip->x), right = Round(clip->Max().x), low = Round(clip->y), high = Round(clip->Max().y);
    const int firstRow = intoTexture ? RowInTexture(high) : low;
    glEnable(GL_SCISSOR_TEST);
    glScissor(left, firstRow, std::max(right - left, 0), std::max(high - low, 0));
}

// Copies a part of what has been drawn, in pixels from the bottom left, to the same place in a texture.
void CopyPicture(RenderTexture& into, const Rect& part) {
    const int left = Round(part.x), right = Round(part.Max().x), low = Round(part.y), high = Round(part.Max().y);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, into.Target());
    glBindFramebuffer(GL_READ_FRAMEBUFFER, targetBuffer);
    Clip(std::nullopt); // or it would cut the copy off; whatever is drawn next has its own
    glBlitFramebuffer(left, RowInTarget(high), right, RowInTarget(low), left, RowInTexture(high), right,
                      RowInTexture(low), GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, targetBuffer);
}
}

// Makes a setting with which the card reads a texture in its full size alone.
static void MakeFullSizeSampler() {
    glGenSamplers(1, &fullSizeSampler);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glSamplerParameteri(fullSizeSampler, filter, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glSamplerParameteri(fullSizeSampler, side, GL_CLAMP_TO_EDGE);
}

void graphics::Start() {
    for (size_t i = 0; i < programs.size(); ++i) MakeProgram(programs[i], kFragmentShaders[i]);
    for (GLuint i = 0; i < std::size(kInputs); ++i) glEnableVertexAttribArray(i);
    MakeFullSizeSampler();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); // colours come multiplied with their alpha
    constexpr uint8_t kWhite[] = {255, 255, 255, 255};
    whiteTexture = Texture::Make(1, 1, kWhite);
}

void graphics::Stop() {
    for (ProgramState& program : programs) glDeleteProgram(program.handle);
    glDeleteSamplers(1, &fullSizeSampler);
}

// Chooses what is drawn into from now on: a texture, or without one the window.
void graphics::Target(RenderTexture* texture, int width, int height) {
    targetBuffer = texture ? texture->Target() : 0;
    glBindFramebuffer(GL_FRAMEBUFFER, targetBuffer);
    intoTexture = texture;
    targetWidth = width;
    targetHeight = height;
    glViewport(0, 0, width, height);
    Clip(std::nullopt);
}

void graphics::Clear(Color color) {
    glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
    glClear(GL_COLOR_BUFFER_BIT);
}

static void DrawBatch(const Painter& painter, const Painter::Batch& batch) {
    UsePaint(batch.paint);
    Clip(batch.clip);
    glDrawRangeElements(GL_TRIANGLES, batch.firstVertex, batch.firstVertex + batch.vertexCount - 1,
                        GLsizei(batch.indexCount), GL_UNSIGNED_INT, painter.indices.data() + batch.firstIndex);
}

// Draws all that the painter has collected.
void graphics::Submit(const Painter& painter) {
    if (painter.indices.empty()) return;
    UseVertices(painter.vertices.data());
    for (const ProgramState& program : programs) SetView(program, painter.GetView());
    for (const Painter::Batch& batch : painter.batches) {
        if (batch.copy)
            CopyPicture(*batch.copy, *batch.clip); // the clip says which part
        else if (batch.indexCount > 0)
            DrawBatch(painter, batch);
    }
    Clip(std::nullopt);
}

// Whoever draws after this calls Target first, because the texture stays chosen.
std::vector<uint8_t> graphics::Read(RenderTexture& texture) {
    std::vector<uint8_t> pixels(size_t(texture.width) * size_t(texture.height) * 4);
    glBindFramebuffer(GL_FRAMEBUFFER, texture.Target());
    glReadPixels(0, 0, texture.width, texture.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

// Keeps lines sharp in a picture that is squeezed along one side, such as the frame of a low button.
void graphics::SharpenSqueezed(Texture& texture) {
    constexpr GLenum kSetting = 0x84fe; // GL_TEXTURE_MAX_ANISOTROPY_EXT
    constexpr float kMostSqueezed = 16; // times
    if (!SDL_GL_ExtensionSupported("GL_EXT_texture_filter_anisotropic")) return;
    glBindTexture(GL_TEXTURE_2D, texture.Handle());
    glTexParameterf(GL_TEXTURE_2D, kSetting, kMostSqueezed);
}
