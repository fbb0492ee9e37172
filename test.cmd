@echo off
rem Builds everything and runs every test.
powershell -NoProfile -ExecutionPolicy Bypass -File "%~dp0.ci\test.ps1" %*
