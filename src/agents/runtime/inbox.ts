import { InboxRows } from '#agents/runtime/claims'
import { guard } from '#core/guard'
import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What is let in: corrections alone, or the oldest request too when no correction waits. */
export type Scope = 'steer' | 'input'

export interface InboxItem {
  seq: number
  text: string
  at: number
  /** A correction of the build that runs, or a request for afterwards. */
  delivery: 'steer' | 'queue'
  resume: boolean
  /** The message in the chat that says it. */
  msgId20?: string
}

export interface AdmittedItem extends InboxItem {
  kind: Scope
  admitted_seq: number
  promoted_seq?: number
}

type Options = { resume?: boolean; msgId20?: string } | null

export interface BuildInbox {
  readonly state: { seq: number; steers: InboxItem[]; queue: InboxItem[] }
  /** Both answer the item's number. */
  steer(text: string, options?: Options): number
  enqueue(text: string, options?: Options): number
  /** All corrections at once, or else the oldest request. */
  drain(kind: Scope): AdmittedItem[]
  /**
   * One alone; the others stay where they are. Null also while another one is being taken, in whatever tab. Its row goes
   * when `begin` has settled: what that has stored by then, a killed page will find again, and before that the row.
   */
  takeOne(scope: Scope, begin?: (item: AdmittedItem) => unknown): Promise<AdmittedItem | null>
  pending(): { steers: number; queued: number }
  /** Takes in what earlier pages and other tabs have stored; what is here already stays as it is. Answers how many. */
  rehydrate(rows: unknown): number
}

/** What the user has sent to a chat while it builds. Without a chat's id nothing of it is stored. */
export function createBuildInbox(chatId: string): BuildInbox {
  const state: BuildInbox['state'] = { seq: 0, steers: [], queue: [] }
  /** Whether an item has a row in the store, as soon as that is known. */
  const stored = new WeakMap<InboxItem, Promise<boolean>>()

  const add = (delivery: InboxItem['delivery'], text: string, options?: Options) => {
    state.seq += 1
    const { resume, msgId20 } = options ?? {}
    const item: InboxItem = { seq: state.seq, text: textOf(text), at: Date.now(), delivery, resume: Boolean(resume) }
    if (msgId20) item.msgId20 = msgId20
    listFor(delivery).push(item)
    if (chatId)
      stored.set(
        item,
        guard('Storing a message for later', () => store(item), false),
      )
    return item.seq
  }
  const store = async (item: InboxItem) => {
    item.seq = (await InboxRows.add({ ...item, chatId })).seq
    state.seq = Math.max(state.seq, item.seq)
    return true
  }
  const listFor = (delivery: InboxItem['delivery']) => (delivery === 'steer' ? state.steers : state.queue)
  const oldest = (items: readonly InboxItem[]) => [...items].sort((one, other) => one.seq - other.seq)
  const rowOf = (item: InboxItem) => `inbox-${chatId}-${item.seq}`
  const forget = async (item: InboxItem) => {
    const remove = async () => void (await InboxRows.remove(rowOf(item)))
    if (await stored.get(item)) await guard('Removing a message that waited', remove, undefined)
  }
  /** Where the store fails, it is this tab's. */
  const hold = async (item: InboxItem) => {
    return (await stored.get(item))
      ? guard('Taking a message that waited', () => InboxRows.hold(rowOf(item)), 'ours')
      : 'ours'
  }
  const leave = (item: InboxItem) => {
    const items = listFor(item.delivery)
    const place = items.indexOf(item)
    if (place >= 0) items.splice(place, 1)
    return place >= 0
  }

  return {
    state,
    steer: (text, options) => add('steer', text, options),
    enqueue: (text, options) => add('queue', text, options),
    drain(kind) {
      const steers = oldest(state.steers)
      const items = steers.length === 0 && kind === 'input' ? oldest(state.queue).slice(0, 1) : steers
      for (const item of items) {
        leave(item)
        void forget(item)
      }
      return items.map(admitted)
    },
    async takeOne(scope, begin) {
      while (true) {
        const [item] = [...oldest(state.steers), ...(scope === 'input' ? oldest(state.queue) : [])]
        const held = item && (await hold(item))
        if (!item || held === 'held') return null
        if (!leave(item) || held === 'gone') continue
        const taken = admitted(item)
        try {
          await begin?.(taken)
        } catch (error) {
          listFor(item.delivery).push(item)
          throw error
        }
        await forget(item)
        return taken
      }
    },
    pending: () => ({ steers: state.steers.length, queued: state.queue.length }),
    rehydrate(rows) {
      const here = new Set([...state.steers, ...state.queue].map(({ seq }) => seq))
      const read = listOf(rows)
        .flatMap((row) => readItem(row) ?? [])
        .filter(({ seq }) => !here.has(seq))
      for (const item of read) {
        stored.set(item, Promise.resolve(Boolean(chatId)))
        listFor(item.delivery).push(item)
        state.seq = Math.max(state.seq, item.seq)
      }
      return read.length
    },
  }
}

function admitted(item: InboxItem): AdmittedItem {
  const { seq, delivery } = item
  if (delivery === 'steer') return { ...item, kind: 'steer', admitted_seq: seq }
  return { ...item, kind: 'input', admitted_seq: seq, promoted_seq: seq }
}

function readItem(row: unknown): InboxItem | null {
  if (!isRecord(row) || typeof row.text !== 'string') return null
  const { text, seq, at, delivery, resume, msgId20 } = row
  return {
    seq: typeof seq === 'number' ? seq : 0,
    text,
    at: typeof at === 'number' ? at : Date.now(),
    delivery: delivery === 'queue' ? 'queue' : 'steer',
    resume: Boolean(resume),
    ...(typeof msgId20 === 'string' && { msgId20 }),
  }
}
