#pragma shader glTF/PbrMetallicRoughness
#pragma include surface

vec4 fragment() {
    Surface s = materialSurface();
    return finish(lit(s), s.opacity);
}
