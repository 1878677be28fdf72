import type { Context, MiddlewareHandler } from 'hono'
import { recordOf } from '#rules/record'
import { type Device, deviceIdOf, isNameless, namelessId, normDevices150 } from '#rules/records/devices'
import { DAY_MS } from '#rules/time/calendar'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import { askerOf, isApart } from './asker'
import { digestOf } from './left-keys'

interface Holder {
  install: string
  /** As which of the user's devices it asks for their news. */
  device: string
  since: number
  seenAt: number
  /** It has shown what the name of that device is made of. Others find the name itself in the list. */
  isProven: 0 | 1
}

/** Pages from before the server knew of proofs are loaded anew by then. */
const oldPagesMs = DAY_MS

/** Each page asks more often than that. */
const notedMs = 30_000
/** A device that is just being paired has still to say which one it is. Programs of others say nothing. */
const joinsMs = 3 * 60_000
/** Whoever calls itself something else each time is one from then on. */
const mostOfKey = 30

/**
 * Who comes with the key of the user's paired devices. These list themselves, and a program of somebody who has seen the
 * code would not: so the list holds whoever was here.
 */
export function openHolders(store: Store) {
  keepTable(store, 'codeHolders', [
    `create table codeHolders (
      key text not null,
      install text not null,
      device text not null default '',
      since integer not null,
      seenAt integer not null,
      primary key (key, install)
    ) without rowid`,
    'alter table codeHolders add column isProven integer not null default 0',
  ])
  // Of the time since which devices prove it.
  store.prepare("insert or ignore into codeHolders (key, install, since, seenAt) values ('', '', @now, @now)").run({
    now: Date.now(),
  })
  const provenSince = store.prepare<[], number>("select since from codeHolders where key = ''").pluck().get()!
  const put = store.prepare<[object]>(
    `insert into codeHolders (key, install, device, since, seenAt, isProven)
     values (@key, @install, @device, @now, @now, @isProven)
     on conflict do update set
       seenAt = @now,
       device = iif(@device = '' or isProven > @isProven, device, @device),
       isProven = max(isProven, @isProven)`,
  )
  const all = store.prepare<[string], Holder>('select * from codeHolders where key = ? order by since, install')
  const isKnown = store.prepare<[string, string]>('select 1 from codeHolders where key = ? and install = ?')
  const count = store.prepare<[string], number>('select count(*) from codeHolders where key = ?').pluck()
  const noted = new Map<string, number>()

  function note(context: Context, key: string, named = '', proof = ''): void {
    const { install: said } = askerOf(context)
    const device = proof ? deviceIdOf(proof) : named
    const name = [key, said, device, proof].join(' ')
    const now = Date.now()
    if ((noted.get(name) ?? 0) > now - notedMs) return
    if (noted.size > 5000) noted.clear()
    noted.set(name, now)
    const isOneMore = !isKnown.get(key, said) && count.get(key)! >= mostOfKey
    // Whoever names no device of their own is none of the user's, whatever else they say.
    if (!said || isOneMore) put.run({ key, install: '', device: '', now, isProven: 0 })
    else put.run({ key, install: said, device, now, isProven: proof ? 1 : 0 })
  }

  /** All who were here. Of old pages, which can't prove it, the first who came as one of these devices is that one. */
  function whoIsWho(key: string, devices: readonly Device[]) {
    const holders = all.all(digestOf(key))
    const taken = new Set(holders.flatMap(({ device, isProven }) => (isProven ? device : [])))
    return holders.map((holder) => {
      const { device, isProven, seenAt } = holder
      const isIt = isProven || (seenAt < provenSince + oldPagesMs && !taken.has(device))
      taken.add(device)
      return { ...holder, listed: isIt ? devices.find(({ id }) => id === device) : undefined }
    })
  }

  /**
   * The list that the devices keep of themselves, with all others who were here. Whoever asks knows of themselves. Who has the code can take the
   * list away, too.
   */
  function withOthers(context: Context, key: string, blob?: string): string | undefined {
    const { install: asker } = askerOf(context)
    const list = recordOf(JSON.parse(blob ?? '{}'))
    const devices = devicesIn(list)
    const others: Device[] = []
    for (const { install, listed, since, seenAt } of whoIsWho(key, devices)) {
      if (install === asker) continue
      if (listed) listed.lastSeen = Math.max(listed.lastSeen, seenAt)
      else if (install === '' || since < Date.now() - joinsMs)
        others.push({
          id: namelessId(digestOf(`${key}\n${install}`)),
          name: nameless,
          kind: 'app',
          pairedAt: since,
          lastSeen: seenAt,
        })
    }
    return blob || others.length > 0 ? JSON.stringify({ ...list, devices: [...devices, ...others] }) : undefined
  }

  /** The devices that the user finds by a name in that list. */
  function named(key: string): ReadonlySet<string> {
    const list = store.prepare<[string], string>(
      "select blob from history where key = ? and id = '__devices150' and json_valid(blob)",
    )
    const devices = devicesIn(recordOf(JSON.parse(list.pluck().get(key) ?? '{}')))
    return new Set(whoIsWho(key, devices).flatMap(({ install, listed }) => (listed ? install : [])))
  }

  return { note, withOthers, named }
}
const nameless = 'Somebody with your code'

/** As the page reads them: what it passes over would be listed for us, and seen by nobody. */
const devicesIn = ({ devices }: Record<string, unknown>): Device[] =>
  normDevices150({ list: devices }, Date.now()).list.filter(({ id }) => !isNameless(id))

/** Also who never looks at the chats, and uses the browser where the user is signed in. */
export function noteHolders(store: Store): MiddlewareHandler {
  const holders = openHolders(store)
  return async (context, next) => {
    await next()
    const key = context.req.header('X-Vexora-User-Key')
    if (key && context.res.ok && !isApart(context)) holders.note(context, digestOf(key))
  }
}
