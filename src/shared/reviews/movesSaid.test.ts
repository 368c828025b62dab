/*
 * Checks that a link in `movesTo` is put into words only where the line cut really comes.
 */
import { expect, test } from 'vitest'
import { movesSaid } from './movesSaid'

test('of a scene that moves, a line in whose place the editor has put another is not said to go there', () => {
  // Both cuts name the scene, but “The engine panted.” is not in it.
  const cut = (id: string, find: string) => ({ id, page: 'Ebb', find, replace: '', movesTo: ['scene'] })
  const scene = { id: 'scene', page: 'Flood', find: 'So.', replace: 'So.\n\nTom slept all day.\n\nIt rained.' }
  const said = movesSaid([cut('slept', 'Tom slept all day.'), cut('panted', 'The engine panted.'), scene])
  expect([...said]).toEqual([
    ['slept', 'It goes to “Flood”.'],
    ['scene', 'It comes from “Ebb”.'],
  ])
})
