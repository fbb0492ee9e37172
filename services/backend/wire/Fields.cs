namespace Kovra.Backend;

/// <summary>The fields of a form that was sent. One that is missing reads as empty text.</summary>
public sealed class Fields(IFormCollection form)
{
    public string this[string name] => form[name].ToString();

    public IFormFile? File(string name) => form.Files[name];

    /// <summary>Lets an endpoint ask for the form by taking one of these.</summary>
    public static async ValueTask<Fields?> BindAsync(HttpContext context) =>
        context.Request.HasFormContentType ? new Fields(await context.Request.ReadFormAsync(context.RequestAborted)) : null;
}
