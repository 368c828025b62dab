import { setUp } from './setUp.mjs'

// The application reads a relative --screenshot path from where the command was typed.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD)
await setUp()
await import('../out/main.js')
