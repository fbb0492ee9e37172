namespace Kovra.Backend;

/// <summary>What is wrong with a request, field by field, so that a form can say all of it at once.</summary>
public sealed class Mistakes
{
    private readonly Dictionary<string, List<string>> _fields = [];

    public bool Any => _fields.Count > 0;

    /// <summary>Notes the sentence for this field unless the condition holds.</summary>
    public void Unless(bool right, string field, string sentence)
    {
        if (right) return;
        if (!_fields.TryGetValue(field, out var sentences)) _fields.Add(field, sentences = []);
        sentences.Add(sentence);
    }

    public IResult Answer(string message) => Results.Json(
        new { status = StatusCodes.Status400BadRequest, message, data = new { errors = _fields } },
            statusCode: StatusCodes.Status400BadRequest);
}
