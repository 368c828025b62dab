import type { ComponentType } from 'react'
import type { Root } from './root/store'

function BusyScreen() {
  return <div className="overlay whole" aria-busy="true" />
}

/** The screens that cover the whole window. The first whose condition holds is shown. */
const SCREENS: { when(root: Root): boolean; Screen: ComponentType }[] = [
  { when: (root) => !root.accountKnown, Screen: BusyScreen },
]

export function screenOf(root: Root): ComponentType | undefined {
  return SCREENS.find(({ when }) => when(root))?.Screen
}
