@echo off
rem Starts Kovra on this machine. "run help" lists what else it can start.
cd /d "%~dp0"
if "%1"=="content" (
  dotnet run --project content\tool -c Release -v quiet -- %2 %3
  exit /b
)
dotnet run --project src\client -c Release -v quiet -- %*
