import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { takeFocus } from './writtenAhead'

interface Props<Field> {
  autoFocus?: boolean
  ref?: Ref<Field>
}

/** For the props of a text field. React gives the focus at once, and an input method would lose the word that it is at. */
export function useAutoFocus<Field extends HTMLElement, Rest extends Props<Field>>({ autoFocus, ...rest }: Rest) {
  const [isWanted] = useState(autoFocus)
  const field = useRef<Field>(null)
  useImperativeHandle(rest.ref, () => field.current as Field, [])
  useLayoutEffect(() => {
    if (isWanted) takeFocus(() => field.current?.focus())
  }, [isWanted])
  return { ...rest, ref: field }
}
