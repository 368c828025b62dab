// Runs in every hidden page before its own scripts: the main process may call the functions of its global scope.

import { serving } from '../peer'
import { detourFonts } from './fontDetour'
import { connectToShell } from './pageLine'

connectToShell(serving(globalThis))
detourFonts()
