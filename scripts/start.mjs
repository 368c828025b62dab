import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { outFolder } from './bundle.mjs'
import { setUp } from './setUp.mjs'

// The application reads a relative --screenshot path from where the command was typed.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD)
// A script of package.json cannot set a variable in a way that every system's shell understands.
if (process.argv.includes('--typhane')) process.env.MRVA_EDITION = 'typhane'
await setUp()
await import(pathToFileURL(join(outFolder(), 'main.cjs')).href)
