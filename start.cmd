@echo off
rem Starts Dolva by a double click.
pushd "%~dp0"
node --version >nul 2>nul
if errorlevel 1 (
  echo Dolva needs Node.js 20.19 or newer. Install it from https://nodejs.org, then start this again.
  pause
  exit /b 1
)
rem With fewer threads, start.mjs would have to start Node a second time.
if not defined UV_THREADPOOL_SIZE set UV_THREADPOOL_SIZE=64
node scripts\start.mjs %*
rem Exit codes are negative after a crash of Node.
if not %errorlevel%==0 pause
