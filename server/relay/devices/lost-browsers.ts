import type { Context } from 'hono'
import type { LostBrowser, LostBrowserTaken } from '#rules/wire/relay-routes'
import { isAtHome } from '../../entry'
import { keepTable } from '../../tables'
import { openVaultOwners } from '../../vault-owners'
import type { Capability } from '../ground'
import { askerOf } from './asker'
import { openCopies } from './backup'

/** One that has asked from this very machine, and what its chats lie under. */
interface Browser {
  install: string
  key: string
  name: string
}

/** Each open page comes by once a minute. */
const rememberedMs = 50_000

/** Edge and Opera call themselves Chrome as well, and Chrome calls itself Safari. */
const names = ['Firefox', 'Edg', 'OPR', 'Chrome', 'Safari']

/**
 * A browser that has lost its data has lost its keys too, and could never find again what the server keeps for it. On the
 * machine itself the next page is offered it. To anybody else on the network it would be somebody else's.
 */
export const browsers: Capability = (relay, { store, settings, schedule, connectors }) => {
  keepTable(store, 'browsers', [
    `create table if not exists browsers (
      install text primary key,
      key text not null,
      name text not null,
      seenAt integer not null
    ) without rowid`,
    'alter table browsers add column since integer not null default 0',
  ])
  const note = store.prepare<[Browser & { at: number }]>(
    `insert into browsers (install, key, name, seenAt, since) values (@install, @key, @name, @at, @at)
     on conflict do update set key = @key, name = @name, seenAt = @at`,
  )
  // Whoever was here after this one had come has lost nothing: it is another user's, or another profile.
  const latest = store.prepare<[Browser], Browser & { chats: number; seenAt: number }>(
    `select install, browsers.key, name, seenAt, count(*) as chats from browsers
     join history on history.key = browsers.key
     where install <> @install and browsers.key <> @key and name = @name and substr(id, 1, 2) <> '__'
       and seenAt < coalesce((select nullif(since, 0) from browsers where install = @install), seenAt + 1)
     group by install order by seenAt desc limit 1`,
  )
  const isPaired = store.prepare<[string]>("select 1 from history where key = ? and id = '__devices150'")
  const copy = openCopies(store)
  const giveKeys = store.prepare('update public_keys set owner = @key where owner = @from')
  const give = ['hostedPages', 'chatFolders'].map((table) =>
    store.prepare(`update ${table} set install = @install, user = @user where install = @from`),
  )
  const vaults = openVaultOwners(store)
  const forget = store.prepare<[string]>('delete from browsers where install = ?')

  /** Null for whoever isn't here. */
  const browserOf = (context: Context): Browser | null => {
    const { install } = askerOf(context)
    const key = context.req.header('X-Vexora-User-Key') ?? ''
    const agent = context.req.header('User-Agent') ?? ''
    const name = names.find((name) => agent.includes(name)) ?? ''
    return install && key && isAtHome(context, settings) ? { install, key, name } : null
  }

  const noted = new Map<string, { key: string; at: number }>()
  relay.use('/scheduler/due', async (context, next) => {
    const browser = browserOf(context)
    const last = browser && noted.get(browser.install)
    if (browser && !(last?.key === browser.key && last.at > Date.now() - rememberedMs)) {
      noted.set(browser.install, { key: browser.key, at: Date.now() })
      note.run({ ...browser, at: Date.now() })
    }
    return next()
  })

  relay.get('/lost-browser', (context) => {
    const browser = browserOf(context)
    const lost = browser && latest.get(browser)
    return context.json({ ok: true, chats: lost?.chats ?? 0, seenAt: lost?.seenAt ?? 0 } satisfies LostBrowser)
  })

  const takeOver = store.transaction((browser: Browser, lost: Browser, user: string) => {
    const { install, key } = browser
    copy.take(key, lost.key)
    // What it shared with a paired device stays there too.
    if (!isPaired.get(lost.key)) {
      copy.empty(lost.key)
      giveKeys.run({ key, from: lost.key })
    }
    for (const one of give) one.run({ install, user, from: lost.install })
    schedule.give(lost.install, { install, user })
    vaults.give(lost.install, install)
    forget.run(lost.install)
    noted.delete(lost.install)
    return connectors.grants.give(lost.install, install)
  })

  relay.post('/lost-browser', (context) => {
    const browser = browserOf(context)
    const lost = browser && latest.get(browser)
    if (!lost) return context.json({ ok: false, error: 'Nothing of a lost browser is kept here.' }, 404)
    const services = takeOver.immediate(browser, lost, askerOf(context).user)
    return context.json({ ok: true, services } satisfies LostBrowserTaken)
  })
}
