import { openDB } from 'idb'
import { taggedError } from '#agents/runtime/failures'
import { textOf } from '#rules/text'

/** Says that a build is under way. One that is still there at the next start belongs to a run that was cut off. */
export interface BuildClaim {
  /** "build-" and the chat's id: a chat builds one thing at a time. */
  id: string
  chatId: string
  jobId: string
  title: string
  at: number
  state: string
}

/** A message that waits for the end of a build. */
export interface InboxRow {
  /** "inbox-", the chat's id, "-" and its number there. */
  id: string
  chatId: string
  seq: number
  delivery: 'steer' | 'queue'
  text: string
  at: number
  admitted_seq: null
  promoted_seq: null
  resume: boolean
  /** The message in the chat that says it. */
  msgId20?: string
  /** When a tab has begun to take it. */
  heldAt?: number
}

/** Long enough to begin a turn, and over by the time that a page which was killed is there again. */
const holdFor = 5000

interface Stores {
  claims: BuildClaim
  inbox: InboxRow
}

interface Rows<Row> {
  get(id: string): Promise<Row | undefined>
  getAll(): Promise<Row[]>
  put(row: Row): Promise<unknown>
  delete(id: string): Promise<unknown>
}

/**
 * One transaction: nobody else sees or changes the rows in between, in no tab. It has been stored when this settles.
 * Each one opens the database anew, so that a page that is left holds nothing up.
 */
async function inStore<Name extends keyof Stores, Result>(
  name: Name,
  work: (rows: Rows<Stores[Name]>) => Promise<Result>,
): Promise<Result> {
  if (typeof indexedDB === 'undefined') return work(memory[name])
  const database = await openDB('vexora-r6', 2, {
    upgrade(opened) {
      for (const store of ['claims', 'inbox']) {
        if (!opened.objectStoreNames.contains(store)) opened.createObjectStore(store, { keyPath: 'id' })
      }
    },
  })
  try {
    const tx = database.transaction(name, 'readwrite')
    const [result] = await Promise.all([work(tx.store), tx.done])
    return result
  } finally {
    database.close()
  }
}

/** For a host that stores nothing. */
const memory: { [Name in keyof Stores]: Rows<Stores[Name]> } = { claims: inMemory(), inbox: inMemory() }

function inMemory<Row extends { id: string }>(): Rows<Row> {
  const rows = new Map<string, Row>()
  return {
    get: async (id) => rows.get(id),
    getAll: async () => [...rows.values()],
    put: async (row) => rows.set(row.id, row),
    delete: async (id) => rows.delete(id),
  }
}

/** Of two tabs that remove the same row, one hears that it was there: the row is its own. */
function removed(name: keyof Stores, id: string): Promise<boolean> {
  return inStore(name, async (rows) => {
    const isThere = (await rows.get(id)) !== undefined
    await rows.delete(id)
    return isThere
  })
}

const terminal = ['done', 'failed', 'cancelled', 'abandoned', 'error']

export const BuildClaims = {
  async write(claim: Partial<BuildClaim> & { id: string }): Promise<BuildClaim> {
    if (!claim?.id) throw taggedError('job-not-found', 'claim')
    const row = { chatId: '', jobId: '', title: '', at: Date.now(), state: 'in-flight', ...claim }
    await inStore('claims', (rows) => rows.put(row))
    return row
  },

  /** Only an end removes it. */
  async clear(id: string, state: string): Promise<{ cleared: boolean; reason?: 'not-terminal' }> {
    if (!terminal.includes(state)) return { cleared: false, reason: 'not-terminal' }
    return { cleared: await removed('claims', id) }
  },

  list(): Promise<BuildClaim[]> {
    return inStore('claims', (rows) => rows.getAll())
  },

  async surviving(): Promise<BuildClaim[]> {
    return (await BuildClaims.list()).filter(({ state }) => state === 'in-flight')
  },
}

const rowId = (chatId: string, seq: number) => `inbox-${chatId}-${seq}`

export const InboxRows = {
  async write(given: Partial<InboxRow> & { id: string }): Promise<InboxRow> {
    if (!given?.id) throw taggedError('job-not-found', 'inbox-row')
    const row = whole(given)
    await inStore('inbox', (rows) => rows.put(row))
    return row
  },

  /** Under the next number that is free: another tab may have given away this one. */
  add(given: Partial<InboxRow> & { chatId: string; seq: number }): Promise<InboxRow> {
    return inStore('inbox', async (rows) => {
      let { seq } = given
      while (await rows.get(rowId(given.chatId, seq))) seq += 1
      const row = whole({ ...given, id: rowId(given.chatId, seq), seq })
      await rows.put(row)
      return row
    })
  },

  /** Keeps other tabs off the row for a moment. Should this one be killed, the row is free again. */
  hold(id: string): Promise<'ours' | 'held' | 'gone'> {
    return inStore('inbox', async (rows) => {
      const row = await rows.get(id)
      if (!row) return 'gone'
      if (Math.abs(Date.now() - (row.heldAt ?? 0)) < holdFor) return 'held'
      await rows.put({ ...row, heldAt: Date.now() })
      return 'ours'
    })
  },

  async remove(id: string): Promise<{ removed: boolean }> {
    return { removed: await removed('inbox', id) }
  },

  async list(chatId: string): Promise<InboxRow[]> {
    const all = await inStore('inbox', (rows) => rows.getAll())
    const own = all.filter((row) => textOf(row.chatId) === textOf(chatId))
    return own.sort((one, other) => (one.seq || 0) - (other.seq || 0))
  },
}

function whole(row: Partial<InboxRow> & { id: string }): InboxRow {
  return {
    ...{ chatId: '', seq: 0, delivery: 'queue', text: '', at: Date.now(), resume: false },
    ...row,
    admitted_seq: null,
    promoted_seq: null,
  }
}
