import { inLine } from '#rules/in-line'
import { messageOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import type { Store } from '../store'
import { keepTable } from '../tables'
import { type Job, takenBack } from './make-video'
import { NotMade } from './maker'

export type OrderStatus = 'queued' | 'processing' | 'completed' | 'failed' | 'nsfw' | 'canceled'

export interface Order {
  id: string
  /** What is to be made, as it came. Empty once that is over. */
  plane: string
  /** Where the server that makes it tells how it stands, if it does. */
  job: string
  status: OrderStatus
  file: string
  error: string
  at: number
}

export interface Orders {
  /** Begins with what an earlier process has left. */
  start(): void
  stop(): void
  /** The same id is the same order, however often it is sent. */
  add(id: string, plane: string): Order
  get(id: string): Order | undefined
  cancel(id: string): void
}

interface Work {
  /** Gives the name of the file. */
  make(plane: string, job: Job, signal: AbortSignal): Promise<string>
  /** Whether it may be made once more when nobody knows what became of it: at home that costs nothing. */
  isFree(plane: string): boolean
}

/** Pages that come back later still find what they have ordered. */
const keptFor = 30 * DAY_MS

/** Orders are made here, whether or not a page is there to see it. */
export function openOrders(store: Store, { make, isFree }: Work): Orders {
  keepTable(store, 'orders', [
    `create table if not exists orders (
      id text primary key,
      plane text not null,
      status text not null default 'queued',
      file text not null default '',
      error text not null default '',
      at integer not null
    ) without rowid`,
    "alter table orders add column job text not null default ''",
  ])
  const find = store.prepare<[string], Order>('select * from orders where id = ?')
  const open = store.prepare<[], Order>("select * from orders where status in ('queued', 'processing') order by at")
  const insert = store.prepare('insert or ignore into orders (id, plane, at) values (?, ?, ?)')
  const forget = store.prepare<[number]>('delete from orders where at < ?')
  const change = store.prepare(
    `update orders set status = @status, file = @file, error = @error,
     plane = iif(@status in ('queued', 'processing'), plane, '') where id = @id`,
  )
  const noteJob = store.prepare('update orders set job = ? where id = ?')
  const running = new Map<string, AbortController>()
  const oneByOne = inLine()
  let isOn = false

  const settle = (id: string, status: OrderStatus, { file = '', error = '' } = {}) => {
    if (store.open) change.run({ id, status, file, error })
  }

  async function run({ id, plane, job }: Order): Promise<void> {
    if (!isOn || find.get(id)?.status !== 'queued') return
    const stop = new AbortController()
    running.set(id, stop)
    settle(id, 'processing')
    try {
      const note = (address: string) => void noteJob.run(address, id)
      const file = await make(plane, { address: job, note }, stop.signal)
      if (!stop.signal.aborted) settle(id, 'completed', { file })
    } catch (error) {
      if (stop.signal.aborted) return
      const isKnown = error instanceof NotMade
      if (!isKnown) console.error('Making a picture or video:', error)
      settle(id, isKnown && error.because === 'indecent' ? 'nsfw' : 'failed', {
        error: isKnown ? messageOf(error) : 'Something went wrong on the server. Its log says what.',
      })
    } finally {
      running.delete(id)
    }
  }

  /** A machine at home makes one picture at a time, and would give up on the others. */
  const begin = (order: Order) => void (isFree(order.plane) ? oneByOne(() => run(order)) : run(order))

  return {
    start() {
      isOn = true
      for (const order of open.all()) {
        if (order.status === 'processing' && !order.job && !isFree(order.plane)) {
          settle(order.id, 'failed', { error: 'The server was restarted while this was being made.' })
          continue
        }
        settle(order.id, 'queued')
        begin(order)
      }
    },
    stop() {
      isOn = false
      for (const work of running.values()) work.abort()
    },
    add(id, plane) {
      forget.run(Date.now() - keptFor)
      const isNew = insert.run(id, plane, Date.now()).changes > 0
      const order = find.get(id)!
      if (isNew) begin(order)
      return order
    },
    get: (id) => find.get(id),
    cancel(id) {
      const status = find.get(id)?.status
      if (status !== 'queued' && status !== 'processing') return
      settle(id, 'canceled')
      running.get(id)?.abort(takenBack)
    },
  }
}
