/** What goes to other people, with the promise that it has arrived. A window does not close over it without a word. */
interface Sending {
  /** Such as "“Tides”". */
  what: string
  arrival: Promise<unknown>
}

export interface OnItsWay {
  /** Returns `arrival` itself. */
  add<T>(what: string, arrival: Promise<T>): Promise<T>
  first(): Sending | undefined
}

export function makeOnItsWay(): OnItsWay {
  const sendings = new Set<Sending>()
  return {
    add(what, arrival) {
      const sending = { what, arrival }
      sendings.add(sending)
      return arrival.finally(() => sendings.delete(sending))
    },
    first: () => [...sendings][0],
  }
}
