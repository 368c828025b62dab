/*
 * Builds the application if anything has changed, for packaging with `--packaged`.
 */
import { build } from './bundle.mjs'

await build({ packaged: process.argv.includes('--packaged') })
