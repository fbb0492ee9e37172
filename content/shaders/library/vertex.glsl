// Brings each vertex of a mesh into the world and onto the screen. A shader can change it on the way:
//   #ifdef VERTEX
//   void vertex(inout Vertex v) { v.position.y += sin(seconds); }
//   #endif
struct Vertex {
    vec3 position;   // in the world
    vec3 normal;
    vec2 uv;         // (0, 0) is the lower left corner of the picture
    vec4 color;
    float nearest;   // above 0: so many metres ahead of the eye begins what the mesh stands for; only what is nearer hides it
};

// "centroid": where a thin triangle only touches a pixel, its values must not be carried on to that pixel's middle.
out vec3 worldPosition;
#ifndef DEPTH_ONLY
centroid out vec3 worldNormal;
#endif
out vec2 uv;
#ifdef COLORS
centroid out vec4 vertexColor;
#endif

#ifdef SKY

void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0;
    vec4 far = clipToWorld * vec4(corner, 1, 1);
    worldPosition = far.xyz / far.w;
    worldNormal = normalize(eye.xyz - worldPosition);
    uv = corner * 0.5 + 0.5;
    gl_Position = vec4(corner, 1, 1);
}

#else

layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec2 inUv;
layout(location = 3) in vec4 inColor;
layout(location = 4) in ivec4 inBones;
layout(location = 5) in vec4 inBoneWeights;
layout(location = 7) in int inObject;   // where the first object of this draw stands in the list

// For each object: three rows of its matrix; then where its bones and its list of blend shapes begin, that list's length, and the
// number of the copy.
uniform samplerBuffer objects;

#ifdef SHAPES
// For each shape and vertex: how far it moves, and how its normal turns.
uniform samplerBuffer shapes;
#endif

#ifdef HAS_VERTEX
void vertex(inout Vertex v);

// For what a shader works out in the space of the object, beginning with inPosition.
mat4x3 objectToWorld() {
    int object = inObject + gl_InstanceID * 4;
    return transpose(mat3x4(texelFetch(objects, object), texelFetch(objects, object + 1), texelFetch(objects, object + 2)));
}

// From 0, for a renderer that is drawn in several copies.
int copyNumber() {
    return int(texelFetch(objects, inObject + gl_InstanceID * 4 + 3).w);
}
#endif

void main() {
    int object = inObject + gl_InstanceID * 4;
    vec3 position = inPosition;
    vec3 normal = inNormal;

#ifdef SHAPES
    vec4 info = texelFetch(objects, object + 3);
    int first = int(info.y);
    for (int i = 0; i < int(info.z); i++) {
        vec4 shape = texelFetch(objects, first + i);   // x: where its vertices begin, y: weight 0 to 1
        int at = int(shape.x) + gl_VertexID * 2;
        position += texelFetch(shapes, at).xyz * shape.y;
        normal += texelFetch(shapes, at + 1).xyz * shape.y;
    }
#endif

    vec4 x, y, z;
#ifdef BONES
    int bones = int(texelFetch(objects, object + 3).x);
    x = y = z = vec4(0);
    for (int i = 0; i < 4; i++) {
        int bone = bones + inBones[i] * 3;
        x += texelFetch(objects, bone) * inBoneWeights[i];
        y += texelFetch(objects, bone + 1) * inBoneWeights[i];
        z += texelFetch(objects, bone + 2) * inBoneWeights[i];
    }
#else
    x = texelFetch(objects, object);
    y = texelFetch(objects, object + 1);
    z = texelFetch(objects, object + 2);
#endif

    Vertex v;
    vec4 place = vec4(position, 1);
    v.position = vec3(dot(x, place), dot(y, place), dot(z, place));
    // Right for stretched objects too, where the matrix itself would tilt the normals.
    v.normal = normalize(vec3(dot(cross(y.xyz, z.xyz), normal), dot(cross(z.xyz, x.xyz), normal), dot(cross(x.xyz, y.xyz), normal)))
        * sign(dot(cross(x.xyz, y.xyz), z.xyz));
    v.uv = inUv;
    // As they look on a screen; light adds up in proportion.
    v.color = vec4(mix(inColor.rgb / 12.92, pow((inColor.rgb + 0.055) / 1.055, vec3(2.4)), step(0.04045, inColor.rgb)), inColor.a);
    v.nearest = 0.0;
#ifdef HAS_VERTEX
    vertex(v);
#endif

    worldPosition = v.position;
#ifndef DEPTH_ONLY
    worldNormal = v.normal;
#endif
    uv = v.uv;
#ifdef TILED
    uv = v.uv * _MainTexTiling.xy + _MainTexTiling.zw;
#endif
#ifdef COLORS
    vertexColor = v.color;
#endif
    gl_Position = worldToClip * vec4(v.position, 1);
#ifdef HAS_VERTEX
    vec4 nearest = worldToClip * vec4(eye.xyz + ahead.xyz * v.nearest, 1);
    if (v.nearest > 0.0) gl_Position.z = max(nearest.z / nearest.w, -0.9999) * gl_Position.w;
#endif
}

#endif
