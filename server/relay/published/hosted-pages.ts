import type { Context } from 'hono'
import { membersOf, text } from '#core/readers'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { proofOfLink } from '#rules/wire/own-link'
import writtenWindow from '../../../src/render/written-window.js?raw'
import { addressOfPage, apartAddress, isOwnHost, isPageHere } from '../../entry'
import { relayAddress } from '../../site/facts'
import { stored } from '../../stored'
import { keepTable } from '../../tables'
import { askerOf } from '../devices/asker'
import type { Capability, Ground } from '../ground'
import { readJson } from '../read-json'
import pageEntered from './page-entered.js?raw'
import { documentAround, isForFrame, needsFrame, startWithin } from './page-in-frame'
import { rulesOfReach } from './page-reach'
import pageStorage from './page-storage.js?raw'
import { newId } from './shared-chats'

interface HostedPage {
  name: string
  title: string
  html: string
  /** Others of the same site, as JSON by their names. */
  pages: string
  jobId: string
  /** As JSON; empty for one that may go anywhere. */
  reach: string
}

type Owner = ReturnType<typeof askerOf>

const MB = 1024 * 1024
const largest = 25 * MB
const tooLarge = { ok: false, error: 'too_large_for_worker' }
/** For all pages of one device together. */
const room = 250 * MB
const noRoom = { ok: false, error: 'no_room' }

/** Finished builds that are one page, each under an address of its own. */
function openPages({ store }: Ground) {
  keepTable(store, 'hostedPages', [
    `create table if not exists hostedPages (
      id text primary key,
      install text not null,
      user text not null,
      name text not null,
      title text not null,
      jobId text not null,
      html text not null,
      changedAt integer not null
    ) without rowid`,
    "alter table hostedPages add column pages text not null default '{}'",
    "alter table hostedPages add column reach text not null default ''",
    // The former key, by which another device than its own has taken it along.
    "alter table hostedPages add column taken text not null default ''",
  ])
  const isMine = "id = @id and ((install = @install and taken = '') or (user <> '' and user = @user))"
  const put = store.prepare(
    `insert into hostedPages (id, install, user, name, title, jobId, html, pages, reach, changedAt)
     values (@id, @install, @user, @name, @title, @jobId, @html, @pages, @reach, @at)`,
  )
  const change = store.prepare(
    `update hostedPages set name = @name, title = @title, jobId = @jobId, html = @html, pages = @pages, reach = @reach, changedAt = @at where ${isMine}`,
  )
  const rename = store.prepare(`update hostedPages set name = @name, title = @name where ${isMine}`)
  const remove = store.prepare(`delete from hostedPages where ${isMine}`)
  const get = store.prepare<[string], Pick<HostedPage, 'title' | 'html' | 'pages' | 'reach'>>(
    // One of which nobody can say whose it is rests: see `former-key`.
    "select title, html, pages, reach from hostedPages where id = ? and taken <> 'rests'",
  )
  const size = store.prepare<[string, string], { bytes: number }>(
    'select coalesce(sum(octet_length(html) + octet_length(pages)), 0) as bytes from hostedPages where install = ? and id <> ?',
  )
  return {
    /** What the device has here, without the page that is to be replaced. */
    sizeFor: ({ install }: Owner, without: string) => size.get(install, without)!.bytes,
    put(owner: Owner, page: HostedPage): string {
      const id = newId()
      put.run({ ...owner, ...page, id, at: Date.now() })
      return id
    },
    change: (owner: Owner, id: string, page: HostedPage) =>
      change.run({ ...owner, ...page, id, at: Date.now() }).changes > 0,
    rename: (owner: Owner, id: string, name: string) => rename.run({ ...owner, id, name }).changes > 0,
    remove: (owner: Owner, id: string) => remove.run({ ...owner, id }).changes > 0,
    /** One of them by its name, or else the first. */
    get(id: string, name: string): Pick<HostedPage, 'title' | 'html' | 'reach'> | null {
      const found = get.get(id)
      if (!found) return null
      const others = stored(found.pages, membersOf(text)) ?? {}
      return { ...found, html: Object.hasOwn(others, name) ? others[name]! : found.html }
    },
  }
}

const gone = { ok: false, error: 'not_found' }

/** Only the device that has put a page there, and those that are paired with it, can change it or take it away. */
export const pageHosting: Capability = (relay, ground) => {
  const pages = openPages(ground)
  const idOf = (context: Context) => context.req.param('id') ?? ''

  relay.use('/api/hosted-builds/*', async (context, next) => {
    if (askerOf(context).install) return next()
    return context.json({ ok: false, error: 'no_device' }, 401)
  })

  /** Puts the page of a request where `keep` says, which gives its id. */
  const publish = async (context: Context, keep: (page: HostedPage) => string | null) => {
    const page = readPage(await readJson(context))
    if (!page.html.trim()) return context.json({ ok: false, error: 'empty_page' }, 400)
    const bytes = Buffer.byteLength(page.html) + Buffer.byteLength(page.pages)
    if (bytes > largest) return context.json(tooLarge, 413)
    if (pages.sizeFor(askerOf(context), idOf(context)) + bytes > room) return context.json(noRoom, 413)
    const id = keep(page)
    if (!id) return context.json(gone, 404)
    const apart = addressOfPage(ground.settings, id)
    const base = apart ? `${apart}/relay` : relayAddress(context, ground.settings)
    return context.json({ ok: true, id, url: `${base}/pages/${id}` })
  }

  relay.post('/api/hosted-builds', (context) => publish(context, (page) => pages.put(askerOf(context), page)))

  relay.put('/api/hosted-builds/:id', (context) =>
    publish(context, (page) => (pages.change(askerOf(context), idOf(context), page) ? idOf(context) : null)),
  )

  relay.post('/api/hosted-builds/:id/rename', async (context) => {
    const name = cut(textOf(recordOf(await readJson(context)).name).trim(), 200)
    if (!name) return context.json({ ok: false, error: 'no_name' }, 400)
    return pages.rename(askerOf(context), idOf(context), name) ? context.json({ ok: true }) : context.json(gone, 404)
  })

  relay.delete('/api/hosted-builds/:id', (context) => {
    if (pages.remove(askerOf(context), idOf(context))) return context.json({ ok: true })
    // To be told that it is gone, while everybody can still open it, would be a lie.
    return pages.get(idOf(context), '') === null
      ? context.json(gone, 404)
      : context.json({ ok: false, error: 'of_another_device' }, 403)
  })
}

function readPage(body: unknown): HostedPage {
  const { name, title, html, jobId, pages, reach } = recordOf(body)
  const called = cut(textOf(name), 200) || 'project'
  const others = Object.entries(recordOf(pages)).filter(([, text]) => typeof text === 'string')
  return {
    name: called,
    title: cut(textOf(title), 200) || called,
    html: textOf(html),
    pages: JSON.stringify(Object.fromEntries(others)),
    jobId: cut(textOf(jobId), 80),
    reach: reach ? JSON.stringify(reach) : '',
  }
}

/**
 * A model wrote what runs in these pages. So, unless they have a host of their own, each gets an origin that nothing else
 * has: it can read neither what the app keeps nor what the server says, although it comes from the same address.
 */
const sandbox = `sandbox ${[
  'allow-scripts',
  'allow-forms',
  'allow-modals',
  'allow-downloads',
  'allow-pointer-lock',
  'allow-popups',
  // Other sites that it links to are opened as they are.
  'allow-popups-to-escape-sandbox',
].join(' ')}`

/** For everybody who has the address. */
export const hostedPages: Capability = (relay, ground) => {
  const pages = openPages(ground)
  /** Given out for links that were pressed in the app: a page takes what was entered there from nobody else. */
  const pressed = new Set<string>()
  const fromApp = (address: string): string => {
    const word = newId()
    pressed.add(word)
    setTimeout(() => pressed.delete(word), 60_000).unref()
    return address.replace(/\?.*$/s, `?pressed=${word}`)
  }

  relay.get('/pages/:id{[A-Za-z0-9]{12}}', (context) => {
    const id = context.req.param('id')
    const apart = apartAddress(context, ground.settings, id)
    const isFromApp = context.req.query('from') === proofOfLink(ground.token, id)
    if (apart) return context.redirect(isFromApp ? fromApp(apart) : apart)
    const page = pages.get(id, context.req.query('page') ?? '')
    context.header('Cache-Control', 'no-store')
    context.header('X-Robots-Tag', 'noindex')
    const hasOwnHost = isOwnHost(context, ground.settings, id)
    const { policy, bounds } = rulesOfReach(page?.reach ?? '', placesOf(context, ground, id))
    const isFramed = bounds !== undefined && needsFrame(context)
    const isWithin = isFramed && isForFrame(context)
    const entered = () =>
      pressed.delete(context.req.query('pressed') ?? '') && isPageHere(context) && hasOwnHost ? pageEntered : ''
    if (page && isFramed && !isWithin) {
      const around = documentAround({ ...page, open: bounds.open, keeps: hasOwnHost, before: entered() })
      context.header('Content-Security-Policy', around.policy)
      return context.html(around.html)
    }
    const isApart = hasOwnHost && !isWithin
    // A widget that may speak with nobody could go on to somebody's page here, which says for it what it holds.
    const around = isWithin ? "'self'" : "'none'"
    context.header(
      'Content-Security-Policy',
      `${sandbox}${isApart ? ' allow-same-origin' : ''}; frame-ancestors ${around}${isWithin ? bounds.within : policy}`,
    )
    if (bounds && !isWithin) context.header('Connection-Allowlist', bounds.connections)
    if (!page) return context.text('This page is no longer online.', 404)
    // Only the document around it leads there. Whoever goes on from within is told apart by this, and begins anew.
    const isLed = context.req.header('Sec-Fetch-Site') !== 'cross-site'
    if (isWithin) return context.html(withScript(isLed ? page.html : '', startWithin))
    return context.html(withScript(page.html, isApart ? entered() : `${writtenWindow}\n${pageStorage}`))
  })
}

/** All pages of this site, under each name by which a browser may know the server: a proxy often sends another one. */
function placesOf({ req }: Context, { settings }: Ground, id: string): string[] {
  const addresses = [req.url, settings.origin, addressOfPage(settings, id)].filter((address) => URL.canParse(address))
  return [...new Set(addresses.map((address) => `${new URL(address).host}/*/pages/${id}`))]
}

/** In front of all that the page runs itself. */
function withScript(html: string, script: string): string {
  if (!script) return html
  const start =
    /^(?:\s|<!--[\s\S]*?-->)*(?:<!doctype[^>]*>)?(?:\s*<html(?:\s[^>]*)?>)?(?:\s*<head(?:\s[^>]*)?>)?/i.exec(html)
  const at = start?.[0].length ?? 0
  return `${html.slice(0, at)}<script>${script}</script>${html.slice(at)}`
}
