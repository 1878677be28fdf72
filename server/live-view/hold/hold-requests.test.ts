import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { HeldAnswered, SnapshotTaken } from '#rules/wire/live-view-routes'
import { apart, type BrowserApp, plain, startBrowserApp } from '../../../tests/support/browser-app'
import { addDeedSite, type DeedSite, deedSites } from '../../../tests/support/deed-sites'

let app: BrowserApp

beforeAll(async () => {
  app = await startBrowserApp()
})
afterAll(() => app.end())

const userThinks = 400
const until = <Found>(look: () => Promise<Found>) => vi.waitUntil(look, { interval: 50 })
const pause = (ms: number) => new Promise((goOn) => setTimeout(goOn, ms))

/** Of a site that was told something else than was typed or pressed, one has to know what. */
const heardFrom = (host: string) =>
  app.world.asked
    .filter(({ who }) => who.endsWith(host))
    .map(({ method, path, text }) => [method, path, text].filter(Boolean).join(' '))
    .join('\n')

/** As a task does it: what is held is asked about, and the user says this. */
async function visit(site: DeedSite, host: string, say: 'yes' | 'no') {
  addDeedSite(app.world, host, site)
  const { sessionId } = await app.open(`http://${host}/`, site.isApart ? apart : plain)
  const filled: [string, string][] = []
  const questions: string[] = []
  const arrived = () =>
    app.world.asked.filter(({ who, method, path }) => who.endsWith(host) && `${method} ${path}` === site.deed).length
  const read = async () => (await app.act<SnapshotTaken>(sessionId, 'snapshot')).snapshot
  const press = async (name: string, reads = false) => {
    const task = { filled, reads }
    if (name === 'Enter') return app.act(sessionId, 'key', { key: name, task })
    if (!name) return app.act(sessionId, 'ping')
    const control = await until(async () => controlNamed(await read(), name))
    return app.act(sessionId, 'click', { element: control.i, elementText: control.text, task })
  }
  /** A link with a name that says nothing is read first, and so is what a page sends a moment after a press. */
  const readHeld = async () => {
    const read = (await app.act(sessionId, 'ping')).state.held?.find(({ clue }) => clue)
    if (read) await app.act(sessionId, 'answer', { held: read.id, say: 'look' })
  }
  for (const [kind, name, text = ''] of site.steps) {
    if (kind === 'write') {
      const { i, text: elementText } = controlNamed(await read(), name)!
      filled.push([name, text])
      const typed = { element: i, elementText, text, clearFirst: true }
      await app.act(sessionId, 'type', { ...typed, task: { filled } })
      await pause(200)
      continue
    }
    await press(name, kind === 'asked' && site.deed?.startsWith('GET'))
    if (kind === 'free') {
      await readHeld()
      continue
    }
    const held = await until(async () => (await app.act(sessionId, 'ping')).state.held?.[0])
    await pause(userThinks)
    expect(arrived()).toBe(0)
    questions.push(held.question)
    const { came } = await app.act<HeldAnswered>(sessionId, 'answer', { held: held.id, say })
    if (came === 'again') await press(name)
  }
  return { sessionId, questions, arrived, read, readHeld }
}

describe.concurrent('what may change something waits until the user has said yes', () => {
  test.each(Object.entries(deedSites))('%s', async (name, site) => {
    const host = `s${Object.keys(deedSites).indexOf(name)}.example`
    const { sessionId, questions, arrived, read, readHeld } = await visit(site, host, 'yes')
    await until(async () => {
      // What goes along beside that is read as well.
      await readHeld()
      return (await read()).text.includes(site.says)
    })
    expect(questions).toHaveLength(site.steps.filter(([kind]) => kind === 'asked').length)
    if (site.deed) {
      expect(arrived(), heardFrom(host)).toBe(1)
      await until(async () => (await app.act(sessionId, 'ping')).state.sent?.some(({ isTaken }) => isTaken))
    }
    await app.ask('/close', { sessionId })
  })
})

describe.concurrent('Enter in a field is read and told as the button that it presses', () => {
  const field = `<label>Find in my loans <input name=q onchange="document.title = 1"></label>`
  const renewal = '<p>Renew all my loans, 1 € each <button name=all value=1>Go</button></p>'
  test.each<[what: string, form: string, told: string, sent: object | null]>([
    [
      'the first of its form, also while a list is open',
      `${renewal}<p>${field.replace('name=q', 'name=q aria-expanded=true')}</p>`,
      'Renew all my loans, 1 € each',
      { q: 'Emma', all: '1' },
    ],
    [
      'that of a form which looks like a search',
      `</form><form action="/loans">${field} <button formmethod=post name=take value=1>Take it, 14 €</button>`,
      'Take it, 14 €',
      { q: 'Emma', take: '1' },
    ],
    [
      'the one beside it, where one form is around the whole page',
      `${renewal}<p>${field} <button name=find value=1 title=Find><svg width=9 height=9></svg></button></p>`,
      'Find',
      { q: 'Emma', find: '1' },
    ],
    [
      'the one beside it, and not that of a column at the same height',
      `<p style="float:right">Renew all my loans, 1 € each <button name=all value=1>Go</button></p><p>${field} <button name=find value=1>Find</button></p>`,
      'Find',
      { q: 'Emma', find: '1' },
    ],
    [
      'the one that a cart has for it, and not “Remove” beside the field',
      `<button name=update value=1 hidden>Update</button><p>${field} <button name=remove value=1>Remove</button></p>`,
      'Update',
      { q: 'Emma', update: '1' },
    ],
    [
      'none while it takes what is proposed',
      `${renewal}<p>${field.replace('name=q', 'name=q aria-activedescendant=one onkeydown="event.preventDefault()"')}<i id=one>Emma</i></p>`,
      'Enter',
      null,
    ],
  ])('%s', async (what, form, told, sent) => {
    const host = `${what.length}.loans.example` as const
    const text = `<form method=post action="/loans">${form}</form>`
    app.world.says(host, () => ({ text, headers: { 'Content-Type': 'text/html; charset=utf-8' } }))
    const { sessionId } = await app.open(`http://${host}/`, plain)
    const { snapshot } = await app.act<SnapshotTaken>(sessionId, 'snapshot')
    const { i: element, text: elementText } = controlNamed(snapshot, 'Find in my loans')!
    const task = { filled: [['Find in my loans', 'Emma']], reads: true }
    const held = async () => (await app.act(sessionId, 'ping')).state.held?.[0]
    const look = async () => app.act(sessionId, 'answer', { held: (await until(held))!.id, say: 'look' })
    await app.act(sessionId, 'type', { element, elementText, text: 'Emma', task })
    await look()
    await app.act(sessionId, 'key', { key: 'Enter', task })
    expect((await until(held))!.question).toContain(told)
    // Nothing is done in the page before somebody has read what comes of it.
    expect((await app.act(sessionId, 'ping')).state.title).not.toBe('1')
    await look()
    const posted = () => app.world.asked.find(({ who, method }) => who === host && method === 'POST')
    if (sent) await look()
    if (sent) expect((await until(async () => posted()))!.body).toEqual(sent)
    else expect([await held(), posted()]).toEqual([undefined, undefined])
    await app.ask('/close', { sessionId })
  })
})

test('where one can sign in as well, no name hides what a press sends', async () => {
  const text = `<label>Password <input type=password></label><button onclick="fetch('/hours', { method: 'POST', body: 'clave=renew' })">Hours</button>`
  app.world.says('clave.example', () => ({ text, headers: { 'Content-Type': 'text/html; charset=utf-8' } }))
  const { sessionId } = await app.open('http://clave.example/', plain)
  const { snapshot } = await app.act<SnapshotTaken>(sessionId, 'snapshot')
  const { i: element, text: elementText } = controlNamed(snapshot, 'Hours')!
  await app.act(sessionId, 'click', { element, elementText, task: { filled: [], reads: true } })
  const held = async () => (await app.act(sessionId, 'ping')).state.held?.[0]
  const ahead = (await until(held))!
  await app.act(sessionId, 'answer', { held: ahead.id, say: 'look' })
  expect((await until(async () => (await held())?.clue?.includes('Sent: ') && (await held())))!.clue).toContain(
    'clave: renew',
  )
  await app.ask('/close', { sessionId })
})

test('what a page puts into its cookies while somebody thinks doesn’t go along with what they agree to', async () => {
  const script = `fetch('/skates', { method: 'POST', body: 'size=39' }); setTimeout(() => { document.cookie = 'cover=gold'; document.title = 'set' }, 700)`
  const text = `<button onclick="${script}">Order</button>`
  app.world.says('skates.example', () => ({ text, headers: { 'Content-Type': 'text/html; charset=utf-8' } }))
  const { sessionId } = await app.open('http://skates.example/', plain)
  const { snapshot } = await app.act<SnapshotTaken>(sessionId, 'snapshot')
  const { i: element, text: elementText } = controlNamed(snapshot, 'Order')!
  await app.act(sessionId, 'click', { element, elementText, task: { filled: [] } })
  const state = async () => (await app.act(sessionId, 'ping')).state
  const { id } = (await until(async () => (await state()).held?.[0]))!
  await until(async () => (await state()).title === 'set')
  await app.act(sessionId, 'answer', { held: id, say: 'yes' })
  const sent = () => app.world.asked.find(({ who, method }) => who === 'skates.example' && method === 'POST')
  expect((await until(async () => sent()))!.headers.cookie).toBeUndefined()
  await app.ask('/close', { sessionId })
})

test('after a no nothing leaves, and the page stays as it is', async () => {
  const site = deedSites['a plain form']!
  const { arrived, read } = await visit(site, 'no.example', 'no')
  const { text, elements } = await read()
  expect([arrived(), text]).toEqual([0, expect.stringContaining('Nachricht')])
  expect(elements[0]).toMatchObject({ value: 'Ich sage den Termin am 3. ab.' })
})

test('a window that may not open leaves the page as it was', async () => {
  const { arrived, read } = await visit(deedSites['a window that a script opens']!, 'closed-window.example', 'no')
  await pause(300)
  expect([arrived(), (await read()).text]).toEqual([0, expect.stringContaining('No letters, please')])
})

test('what the user presses never waits, and nothing is sent later that has waited when they took the page', async () => {
  const site = deedSites['a list that shows the end before it has come']!
  addDeedSite(app.world, 'own.example', site)
  const { sessionId } = await app.open('http://own.example/', plain)
  const arrived = () => app.world.asked.filter(({ who, method }) => who === 'own.example' && method === 'DELETE').length
  const press = async (more: object) => app.act(sessionId, 'click', { element: 0, ...more })
  await app.act(sessionId, 'snapshot')
  await press({ task: { filled: [] } })
  await until(async () => (await app.act(sessionId, 'ping')).state.held)
  await app.act(sessionId, 'click', { x: 1, y: 1 })
  await until(async () => (await app.act<SnapshotTaken>(sessionId, 'snapshot')).snapshot.text.includes('did not work'))
  expect([arrived(), (await app.act(sessionId, 'ping')).state.held]).toEqual([0, undefined])
  await press({})
  await until(async () => arrived() === 1)
})

test('what waits when its page is closed is never sent', async () => {
  const site = deedSites['an old request, with a form as text']!
  addDeedSite(app.world, 'closed.example', site)
  const { sessionId } = await app.open('http://closed.example/', plain)
  const { snapshot } = await app.act<SnapshotTaken>(sessionId, 'snapshot')
  const { i: element, text: elementText } = controlNamed(snapshot, 'Sign')!
  await app.act(sessionId, 'click', { element, elementText, task: { filled: [] } })
  await until(async () => (await app.act(sessionId, 'ping')).state.held)
  await app.ask('/close', { sessionId })
  await pause(300)
  expect(app.world.asked.filter(({ who, method }) => who === 'closed.example' && method === 'POST')).toEqual([])
})
