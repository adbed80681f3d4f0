#include "engine/render/graphics.h"

#include "engine/log.h"

#include <GLES3/gl3.h>
#include <SDL.h>

#include <cstddef>

namespace {
// Positions turn into the view's; the depth test is never used, so z only has to lie in front of the eye.
constexpr const char* kVertexShader = R"(#version 300 es
uniform vec4 eye;       // position, 1 in perspective
uniform vec4 turnScale; // cosine and sine of the view's rotation, 1 / half of what is seen
uniform float flip;
in vec3 position; in vec2 uv; in vec4 color; in vec4 glow;
out vec2 at; out vec4 tint; out vec4 light;
void main() {
    vec3 seen = position - eye.xyz;
    vec2 flat_ = vec2(seen.x * turnScale.x + seen.y * turnScale.y, seen.y * turnScale.x - seen.x * turnScale.y);
    gl_Position = vec4(flat_ * turnScale.zw * vec2(1.0, flip), 0.0, eye.w > 0.0 ? seen.z : 1.0);
    at = uv; tint = color; light = glow;
})";
constexpr const char* kHead = R"(#version 300 es
precision highp float; // a processor that draws by itself has no half precision, and imitates it at twice the time
uniform sampler2D picture; uniform sampler2D second;
uniform vec3 screen; // from pixels to places in a texture of the whole screen
in vec2 at; in vec4 tint; in vec4 light;
out vec4 result;
const float kSharper = -0.5; // a half-way step towards the next larger size of a picture keeps thin ink lines crisp
)";
constexpr const char* kFragmentShaders[] = {
    "void main() { vec4 c = texture(picture, at, kSharper); result = c * tint + light * c.a; }",
    R"(void main() {
        vec4 c = texture(picture, at, kSharper) * tint;
        vec3 bright = texture(second, gl_FragCoord.xy * screen.xy + vec2(0.0, screen.z)).rgb;
        const float day = 120.0 / 255.0;
        // A lamp only fills what a colour lacks of being bright, so no number of them bleaches it, and ink stays black.
        float lacking = 1.0 - max(c.r, max(c.g, c.b)) / max(c.a, 0.004);
        vec3 lamps = max(bright - day, 0.0) / (1.0 - day);
        result = vec4(c.rgb * min(bright / day, 1.0) * (1.0 + lamps * lacking), c.a);
    })",
    R"(void main() {
        vec4 push = texture(second, at);
        result = texture(picture, at + (push.rg - 0.5 * push.a) * vec2(0.1, -0.1)) * tint;
    })",
};
enum Program { kPlain, kLit, kDistorted };
constexpr const char* kInputs[] = {"position", "uv", "color", "glow"};

struct ProgramState {
    GLuint handle = 0;
    GLint eye, turnScale, flip, screen;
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

void Link(ProgramState& program, const char* fragmentShader) {
    GLuint vertex = Compile(GL_VERTEX_SHADER, {kVertexShader});
    GLuint fragment = Compile(GL_FRAGMENT_SHADER, {kHead, fragmentShader});
    program.handle = glCreateProgram();
    glAttachShader(program.handle, vertex);
    glAttachShader(program.handle, fragment);
    for (GLuint i = 0; i < std::size(kInputs); ++i) glBindAttribLocation(program.handle, i, kInputs[i]);
    glLinkProgram(program.handle);
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    program.eye = glGetUniformLocation(program.handle, "eye");
    program.turnScale = glGetUniformLocation(program.handle, "turnScale");
    program.flip = glGetUniformLocation(program.handle, "flip");
    program.screen = glGetUniformLocation(program.handle, "screen");
    glUseProgram(program.handle);
    glUniform1i(glGetUniformLocation(program.handle, "picture"), 0);
    glUniform1i(glGetUniformLocation(program.handle, "second"), 1);
}

void Bind(GLenum unit, Texture* texture) {
    glActiveTexture(unit);
    glBindTexture(GL_TEXTURE_2D, (texture ? texture : whiteTexture.Get())->Handle());
}

// The card reads the corners where the painter has collected them. Without a card they aren't copied at all; buffers
// would take fresh memory for each picture.
void UseVertices(const Vertex* vertices) {
    auto input = [vertices](GLuint index, GLint count, GLenum type, bool normalized, size_t offset) {
        glVertexAttribPointer(index, count, type, normalized, sizeof(Vertex),
                              reinterpret_cast<const char*>(vertices) + offset);
    };
    input(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
    input(1, 2, GL_FLOAT, false, offsetof(Vertex, uv));
    input(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
    input(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, glow));
}

void SetView(const ProgramState& program, const View& view) {
    float angle = view.rotation * kDegrees;
    glUseProgram(program.handle);
    glUniform4f(program.eye, view.eye.x, view.eye.y, view.eye.z, view.isPerspective ? 1 : 0);
    glUniform4f(program.turnScale, std::cos(angle), std::sin(angle), 1 / view.half.x, 1 / view.half.y);
    // Textures have their first row on top.
    glUniform1f(program.flip, intoTexture ? -1 : 1);
    float height = float(targetHeight);
    glUniform3f(program.screen, 1 / float(targetWidth), intoTexture ? 1 / height : -1 / height, intoTexture ? 0 : 1);
}

void Clip(const std::optional<Rect>& clip) {
    if (!clip) {
        glDisable(GL_SCISSOR_TEST);
        return;
    }
    int x = Round(clip->x), y = Round(clip->y), right = Round(clip->Max().x), top = Round(clip->Max().y);
    glEnable(GL_SCISSOR_TEST);
    glScissor(x, intoTexture ? targetHeight - top : y, std::max(right - x, 0), std::max(top - y, 0));
}

void CopyPicture(RenderTexture& into, const Rect& part) {
    const int left = Round(part.x), right = Round(part.Max().x), low = Round(part.y), high = Round(part.Max().y);
    const int first = targetHeight - high, last = targetHeight - low; // rows in a texture
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, into.Target());
    glBindFramebuffer(GL_READ_FRAMEBUFFER, targetBuffer);
    Clip(std::nullopt);
    glBlitFramebuffer(left, intoTexture ? first : high, right, intoTexture ? last : low, left, first, right, last,
                      GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, targetBuffer);
}
}

void graphics::Start() {
    for (size_t i = 0; i < programs.size(); ++i) Link(programs[i], kFragmentShaders[i]);
    for (GLuint i = 0; i < std::size(kInputs); ++i) glEnableVertexAttribArray(i);
    glGenSamplers(1, &fullSizeSampler);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glSamplerParameteri(fullSizeSampler, filter, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glSamplerParameteri(fullSizeSampler, side, GL_CLAMP_TO_EDGE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    constexpr uint8_t kWhite[] = {255, 255, 255, 255};
    whiteTexture = Texture::Make(1, 1, kWhite);
}

void graphics::Stop() {
    for (ProgramState& program : programs) glDeleteProgram(program.handle);
    glDeleteSamplers(1, &fullSizeSampler);
}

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

void graphics::Submit(const Painter& painter) {
    if (painter.indices.empty()) return;
    UseVertices(painter.vertices.data());
    for (const ProgramState& program : programs) SetView(program, painter.GetView());
    for (const Painter::Batch& batch : painter.batches) {
        if (batch.copy) CopyPicture(*batch.copy, *batch.clip);
        if (!batch.indexCount) continue;
        Program program = batch.shader == Shader::TorvexLit    ? kLit
                          : batch.shader == Shader::Distortion ? kDistorted
                                                               : kPlain;
        glUseProgram(programs[program].handle);
        if (program != kPlain) Bind(GL_TEXTURE1, batch.second);
        Bind(GL_TEXTURE0, batch.texture);
        glBindSampler(0, batch.isFullSize ? fullSizeSampler : 0);
        Clip(batch.clip);
        batch.isSolid ? glDisable(GL_BLEND) : glEnable(GL_BLEND);
        glDrawRangeElements(GL_TRIANGLES, batch.firstVertex, batch.firstVertex + batch.vertexCount - 1,
                            GLsizei(batch.indexCount), GL_UNSIGNED_INT, painter.indices.data() + batch.firstIndex);
    }
    Clip(std::nullopt);
}

std::vector<uint8_t> graphics::Read(RenderTexture& texture) {
    std::vector<uint8_t> pixels(size_t(texture.width) * size_t(texture.height) * 4);
    glBindFramebuffer(GL_FRAMEBUFFER, texture.Target());
    glReadPixels(0, 0, texture.width, texture.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

void graphics::SharpenSqueezed(Texture& texture) {
    constexpr GLenum kSetting = 0x84fe; // GL_TEXTURE_MAX_ANISOTROPY_EXT
    constexpr float kMostSqueezed = 16; // times
    if (!SDL_GL_ExtensionSupported("GL_EXT_texture_filter_anisotropic")) return;
    glBindTexture(GL_TEXTURE_2D, texture.Handle());
    glTexParameterf(GL_TEXTURE_2D, kSetting, kMostSqueezed);
}
