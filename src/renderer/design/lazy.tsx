import { type ComponentType, useEffect, useState } from 'react'

/**
 * Like React's `lazy`, but needs no `Suspense`: React holds a suspended tree back for 300 ms, which would delay the
 * first opening of every dialog and screen. Draws nothing until the module has loaded.
 */
export function lazy<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let cached: { default: ComponentType<Props> } | undefined
  return function Lazy(props: Props) {
    const [loaded, setLoaded] = useState(cached)
    useEffect(() => {
      if (loaded) return
      void load().then((module) => {
        cached = module
        setLoaded(module)
      })
    }, [loaded])
    return loaded ? <loaded.default {...props} /> : null
  }
}
