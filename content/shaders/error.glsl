// Says that something is missing, without hurting the eye.
#pragma shader Kovra/Error
#pragma light none

vec4 fragment() {
    vec3 cell = floor(worldPosition * 4.0 + 0.01);
    float odd = mod(cell.x + cell.y + cell.z, 2.0);
    return display(mix(vec3(0.9, 0.12, 0.55), vec3(0.08, 0.03, 0.06), odd), 1.0);
}
