namespace Kovra.Backend;

/// <summary>Tells where the content of a room is, by the room's name. A service of its own elsewhere, too small to be one here.</summary>
public sealed class RoomLookup(string contentAddress)
{
    private const string Target = "Android";

    public void Map(IEndpointRouteBuilder root) => root.MapGet("/rooms/{name}", (string name) =>
        Array.Find(Catalogue.Templates, template => template.Name.Equals(name, StringComparison.OrdinalIgnoreCase)) is { } template
            ? Results.Json(new
            {
                room = template.Name,
                scene_address = template.Scene,
                build_target = Target,
                catalog_url = $"{contentAddress}/{Target}/catalog.json",
                remote_load_path = $"{contentAddress}/{Target}",
            })
            : Answer.NotFound("This room"));
}
