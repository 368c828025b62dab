// The steps of ordering printed copies. They outlast the dialog, which may be closed while the preview is open.
import { errorText, refuse } from '../../shared/errors'
import type { ApprovedOrder, OrderForm, OrderPreviewEvent } from '../../shared/orders/preview'
import { isDraft, type OrderBookState, type PrintOrder } from '../../shared/orders/printOrders'
import { EMPTY_SHIP_TO, formatUsPhone } from '../../shared/orders/shipTo'
import { checksForAuthor } from '../../shared/print/printerChecks'
import { areaState, perAccount, perBook } from '../root/areaState'
import { inEditorView } from '../root/view'
import { placedOrdersOf } from './state'

/** `ended` was paid, and has been cancelled, rejected or refunded since. */
type PaymentOutcome = { is: 'paid' } | { is: 'unpaid' } | { is: 'ended'; order: PrintOrder }

export interface Paying {
  name: 'paying'
  orderId: string
  totalCents: number
  /** The server has listed the order as waiting. */
  seen: boolean
  outcome?: PaymentOutcome
}

type OrderStep =
  | { name: 'form' | 'previewing' }
  | { name: 'making'; file: 'interior' | 'cover' }
  | ({ name: 'approved' } & ApprovedOrder)
  | Paying

export interface WaitingOrder extends OrderBookState {
  order: PrintOrder
}

interface Ordering extends OrderForm {
  step: OrderStep
  /** Of the book's last layout; 0 when it has had none. */
  pages: number
  refusals: string[]
  /** This book's order that was never paid. Undefined until the server's list has been read. */
  waiting: WaitingOrder | null | undefined
  error: string | null
  /** One of these runs at a time. Another is dropped meanwhile, so that a double click does nothing twice. */
  busy: 'paying' | 'removing' | null
  edit(change: Partial<OrderForm>): void
  findWaitingOrder(): Promise<void>
  loadQuote(): Promise<void>
  makeOrderFiles(): Promise<void>
  onPreview(event: OrderPreviewEvent): void
  pay(order: Pick<Paying, 'orderId' | 'totalCents'>): Promise<void>
  checkPayment(): Promise<void>
  /** Removes the waiting order, and with `anew` goes on to the preview. */
  startOver(anew?: boolean): Promise<void>
  orderMore(): void
  close(): void
}

const FORM = { name: 'form' } as const

/** Undefined while it waits. */
function outcomeOf(order: PrintOrder): PaymentOutcome | undefined {
  const { status, paidAt } = order
  if (isDraft(order) || status === 'awaiting_payment') return undefined
  if (status === 'refunded') return { is: 'ended', order }
  if (status === 'canceled' || status === 'rejected') return paidAt ? { is: 'ended', order } : { is: 'unpaid' }
  return { is: 'paid' }
}

export const orderingOf = areaState<Ordering>(
  ({ api, root, get, set }) => {
    const refreshDashboard = () => void placedOrdersOf(root()).reload()
    /** False once another book or account has taken this state's place. */
    const isLive = () => orderingOf(root()) === get()

    async function guarded(busy: Ordering['busy'], action: () => Promise<void>): Promise<void> {
      if (get().busy) return
      set({ busy, error: null })
      try {
        await action()
      } catch (failure) {
        set({ error: errorText(failure) })
        // It may have been paid, or removed, since it was found.
        if (get().waiting) await get().findWaitingOrder()
      }
      set({ busy: null })
      refreshDashboard()
    }

    async function makeFiles(): Promise<void> {
      const { copies: quantity, shipTo } = get()
      await root().beforeLeave()
      if (!isLive()) return
      const project = root().project ?? refuse('Open the book first.')
      const { makeCopiesJob } = await import('../publish/jobs')
      const version = await api.printOrderVersion()
      const { job, warnings } = await makeCopiesJob(root(), project)
      const made = await api.publishPrint(job)
      if (!made.ok) refuse(made.error || 'The interior could not be made.')
      if (!isLive()) return
      set({ pages: made.pages, step: { name: 'making', file: 'cover' } })
      const { file: interiorFile, pages } = made
      const ofWords = [...warnings, ...(made.ofWords ?? [])]
      await api.printOrderMake({ quantity, shipTo, interiorFile, pages, ofWords, version })
    }

    /** The list hides an order that was cancelled unpaid, but it is also empty once the sign-in has ended. */
    async function stillSignedIn(): Promise<boolean> {
      const now = await api.accountStatus(true)
      return now.signedIn && now.email === root().account.email
    }

    async function learnOf({ orderId, seen }: Paying): Promise<Partial<Paying>> {
      const order = (await api.printOrders()).find(({ id }) => id === orderId)
      if (order) return { seen: true, outcome: outcomeOf(order) }
      return seen && (await stillSignedIn()) ? { outcome: { is: 'unpaid' } } : {}
    }

    return {
      step: FORM,
      copies: 1,
      shipTo: EMPTY_SHIP_TO,
      pages: 0,
      refusals: [],
      waiting: undefined,
      error: null,
      busy: null,
      edit: set,

      async findWaitingOrder() {
        const order = await api.printOrderTidy().catch(() => get().waiting?.order)
        if (!order) return set({ waiting: null })
        // The order is compared with the book on disk.
        const compared = root()
          .beforeLeave()
          .then(() => api.printOrderBookState(order.id))
        set({ waiting: { order, ...(await compared.catch(() => ({ state: 'unknown', madeAt: null }) as const)) } })
      },

      async loadQuote() {
        const quote = await api.printOrderQuote().catch(() => null)
        if (!quote) return
        const { pages, problems, shipTo } = quote
        set({ pages, refusals: inEditorView(root()) ? problems : checksForAuthor(problems) })
        if (shipTo && get().shipTo === EMPTY_SHIP_TO) set({ shipTo: { ...shipTo, phone: formatUsPhone(shipTo.phone) } })
      },

      async makeOrderFiles() {
        if (get().step.name === 'making') return
        set({ error: null, step: { name: 'making', file: 'interior' } })
        try {
          await makeFiles()
          if (get().step.name === 'making') set({ step: { name: 'previewing' } })
        } catch (failure) {
          const error = errorText(failure)
          // The earlier preview may have been approved meanwhile.
          set(get().step.name === 'making' ? { error, step: FORM } : { error })
          if (isLive() && root().dialog !== 'print-order') root().showRefusal(error)
        }
      },

      onPreview(event) {
        if (event.type === 'closed') return void (get().step.name === 'previewing' && set({ step: FORM }))
        const { copies, shipTo } = event
        if (root().dialog !== 'print-order') root().openDialog('print-order')
        if (event.type === 'approved') {
          const { orderId, totalCents, pages } = event
          set({ copies, shipTo, pages, error: null, step: { name: 'approved', orderId, totalCents, pages } })
        } else if (get().step.name !== 'making') {
          set({ copies, shipTo })
          void get().makeOrderFiles()
        }
      },

      pay: ({ orderId, totalCents }) =>
        guarded('paying', async () => {
          await api.printOrderPay(orderId)
          const { step, waiting } = get()
          if (step.name !== 'paying')
            set({ step: { name: 'paying', orderId, totalCents, seen: waiting?.order.id === orderId } })
        }),

      async checkPayment() {
        const asked = get().step
        if (asked.name !== 'paying') return
        const learnt = await learnOf(asked).catch((): Partial<Paying> => ({}))
        const { step } = get()
        if (step.name !== 'paying' || step.orderId !== asked.orderId || step.outcome) return
        set({ step: { ...step, ...learnt } })
        if (!learnt.outcome) return
        // A payment page that could not be opened again no longer matters.
        set({ error: null })
        refreshDashboard()
      },

      startOver: (anew) =>
        guarded('removing', async () => {
          const { waiting } = get()
          if (!waiting) return
          await api.printOrderCancel(waiting.order.id)
          set({ waiting: null })
          if (anew) void get().makeOrderFiles()
        }),

      orderMore: () => set({ step: FORM, waiting: null, error: null }),

      close() {
        const { step, busy } = get()
        if (busy) return
        if (step.name === 'approved') api.printOrderCancel(step.orderId).then(refreshDashboard, () => {})
        if (step.name !== 'making' && step.name !== 'previewing')
          set({ step: FORM, copies: 1, waiting: undefined, error: null })
        root().closeDialog()
      },
    }
  },
  (root) => [perBook(root), perAccount(root)],
)
