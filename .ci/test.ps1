# The test command on Windows; the same as ./test elsewhere.
Set-Location "$PSScriptRoot/.."
# As in run.cmd.
if (-not $env:DOTNET_ROOT) { $env:DOTNET_ROOT = Split-Path (Get-Command dotnet).Source }
dotnet build Kovra.slnx -c Release -v quiet --nologo
if ($LASTEXITCODE -ne 0) { exit 1 }
& ".build/bin/Kovra.ContentTool/release/Kovra.ContentTool" | Out-Host
if ($LASTEXITCODE -ne 0) { exit 1 }

$passed = 0; $failed = 0; $skipped = 0
New-Item -ItemType Directory -Force .build/results | Out-Null
foreach ($project in Get-ChildItem tests/*/*.Tests.csproj) {
    $name = $project.BaseName
    $report = ".build/results/$name.xml"
    Remove-Item -ErrorAction SilentlyContinue $report
    Write-Host "== $name"
    & ".build/bin/$name/release/$name" -noLogo -noColor -result-xml $report @args | Out-Host
    if (-not (Test-Path $report)) {
        Write-Host "$name ended without a report."
        $failed++
        continue
    }
    foreach ($assembly in ([xml](Get-Content -Raw $report)).assemblies.assembly) {
        $passed += [int]$assembly.passed
        $failed += [int]$assembly.failed + [int]$assembly.errors
        $skipped += [int]$assembly.skipped
    }
}
if ($skipped -gt 0) { "$skipped skipped" }
"$passed passed, $failed failed"
if ($failed -gt 0 -or $passed -eq 0) { exit 1 }
