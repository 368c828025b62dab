/*
 * Opens the window with settings that have `tourSeen` but are given no tour version, and checks
 * that the welcome card comes without a click and that one layout change stores both marks.
 */
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { fakeBook, pageSettings } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { TOUR_VERSION } from '../../shared/settings/settings'

test('a tour that was seen only in an older version starts by itself, and counts as seen at once', async () => {
  const main = fakeBook({ 'Ebb.md': 'Low water\n' })
  main.answer({ getSettings: () => pageSettings({ tourSeen: true }), setLayout: () => {} })
  await renderWindow(main)
  await screen.findByRole('dialog', { name: 'Welcome to Folvane' })
  expect(main.calls('setLayout')).toEqual([[{ tourSeen: true, tourVersion: TOUR_VERSION }]])
})
