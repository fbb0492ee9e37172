using Kovra.API;
using Kovra.API.Models;

/// <summary>Deletes a space for either of the two lists, and tells the user how it went.</summary>
internal static class SpaceDeletion
{
    /// <summary>None when it is gone; else what kept it.</summary>
    public static async Task<string?> DeleteAsync(UserSpace space)
    {
        var (success, message) = await KovraApiManager.Instance.DeleteSpaceAsync(space.id);
        if (success)
        {
            Notice.ShowSuccess("Space '{0}' deleted.", space.name);
            return null;
        }
        if (string.IsNullOrWhiteSpace(message)) message = "Failed to delete space.";
        Notice.Show(message);
        return message;
    }
}
