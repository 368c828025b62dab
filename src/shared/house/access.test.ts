/*
 * Runs a small set of memberships and author books through the merge, the view filter and the row
 * rules. The tests share one merged list and rely on its order: the author-only owned house, then
 * Gull, then Tern.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../test/support/fakeAccounts'
import { type HouseListEntry, houseRows, housesShown, mergeHouses } from './access'

const houses = mergeHouses({
  houses: [
    { id: 't', name: 'Tern', roles: ['publisher'], owner: false },
    { id: 'g', name: 'Gull', roles: ['proofreader'], owner: false },
  ],
  authorOf: [
    { id: 'g', name: 'Gull', books: 2 },
    { id: '', name: '', books: 1 },
  ],
})
const rows = (house: HouseListEntry | undefined, manages = false) => houseRows(house, manages).map(({ label }) => label)

test('a house is listed once, with the rows that the account’s roles and books give', () => {
  expect(houses.map((house) => rows(house))).toEqual([
    ['From Pellow Press'],
    ['House Library', 'From Gull'],
    ['House Library'],
  ])
  // Tern’s publisher role gives no Team row until the account also manages houses.
  expect(rows(houses[2], true)).toEqual(['House Library', 'Team'])
})

test('a publisher who looks as an author sees what an author sees', () => {
  // Tern drops out for want of author books, and Gull loses its library row because its roles are
  // emptied.
  const shown = housesShown(houses, signedIn('a@b.c', 'publisher'), 'author', false)
  expect(shown.map((house) => rows(house))).toEqual([['From Pellow Press'], ['From Gull']])
  expect(housesShown(houses, signedIn('a@b.c', 'author'), 'author', false)).toEqual(houses)
})
