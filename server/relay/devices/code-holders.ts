import type { Context, MiddlewareHandler } from 'hono'
import { listOf, recordOf } from '#rules/record'
import { isNameless, namelessId } from '#rules/records/devices'
import { textOf } from '#rules/text'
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
}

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
  ])
  const put = store.prepare<[object]>(
    `insert into codeHolders (key, install, device, since, seenAt) values (@key, @install, @device, @now, @now)
     on conflict do update set seenAt = @now, device = coalesce(nullif(@device, ''), device)`,
  )
  const all = store.prepare<[string], Holder>('select * from codeHolders where key = ? order by since, install')
  const isKnown = store.prepare<[string, string]>('select 1 from codeHolders where key = ? and install = ?')
  const count = store.prepare<[string], number>('select count(*) from codeHolders where key = ?').pluck()
  const noted = new Map<string, number>()

  function note(context: Context, key: string, device = ''): void {
    const { install: said } = askerOf(context)
    const name = [key, said, device].join(' ')
    const now = Date.now()
    if ((noted.get(name) ?? 0) > now - notedMs) return
    if (noted.size > 5000) noted.clear()
    noted.set(name, now)
    const isOneMore = said !== '' && !isKnown.get(key, said) && count.get(key)! >= mostOfKey
    put.run({ key, install: isOneMore ? '' : said, device, now })
  }

  /** The list that the devices keep of themselves, with all others who were here. Whoever asks knows of themselves. */
  function withOthers(context: Context, key: string, blob: string): string {
    const { install: asker } = askerOf(context)
    const list = recordOf(JSON.parse(blob))
    const devices = listOf(list.devices)
      .map(recordOf)
      .filter(({ id }) => !isNameless(textOf(id)))
    const unclaimed = new Map(devices.map((device) => [device.id, device]))
    const others: object[] = []
    for (const { install, device, since, seenAt } of all.all(digestOf(key))) {
      const listed = unclaimed.get(device)
      unclaimed.delete(device)
      if (install === asker) continue
      if (listed) listed.lastSeen = Math.max(Number(listed.lastSeen) || 0, seenAt)
      else if (install === '' || since < Date.now() - joinsMs)
        others.push({
          id: namelessId(digestOf(`${key}\n${install}`)),
          name: nameless,
          kind: 'app',
          pairedAt: since,
          lastSeen: seenAt,
        })
    }
    return JSON.stringify({ ...list, devices: [...devices, ...others] })
  }

  return { note, withOthers }
}
const nameless = 'Somebody with your code'

/** Also who never looks at the chats, and uses the browser where the user is signed in. */
export function noteHolders(store: Store): MiddlewareHandler {
  const holders = openHolders(store)
  return async (context, next) => {
    await next()
    const key = context.req.header('X-Vexora-User-Key')
    if (key && context.res.ok && !isApart(context)) holders.note(context, digestOf(key))
  }
}
