/*
 * Presses links in a page made for the test and checks which way the click listener of wireLinks
 * sends them. The first test covers addresses in a chat that holds the words of others, the second
 * the ways into Settings that the sources name, and the last the link that shares a chat. The
 * tests share one chat object, whose messages are set anew before each of them, because the first
 * test takes some away. A link finds its chat and message through shownIn, so that entry has to be
 * made before the press.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { shownIn } from '#chats/messages/message-row'
import { newChat } from '#chats/new-chat'
import { sharePlace } from '#chats/sharing/share-place'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { allSettings, screensUnder, settingCalled } from '#kit/settings-table'
import { openLink } from '#render/sealed-frame'
import { appNames } from '#rules/app-names'
import { wireLinks } from '#shell/links'
import { freshState } from '../../tests/support/fresh-state'

// Everything else in the module stays real. Only openLink is replaced, so that its calls can be
// read and no page opens.
vi.mock('#render/sealed-frame', async (original) => ({ ...(await original<object>()), openLink: vi.fn() }))

const chat = newChat('Lakes')

beforeEach(() => {
  freshState()
  vi.mocked(openLink).mockReset()
  chat.othersRead = true
  // Each message brings an address in by another way: a bare host in the user's words, a full
  // address in text from outside, and one kept in quotedLinks.
  chat.messages = [
    { role: 'user', content: 'What does mine.example say? And sum up my mail', ts: 1 },
    { role: 'assistant', content: 'Dear Ann, see https://mail.example/list?u=7', ts: 2, outsideText: true },
    { role: 'assistant', content: 'It is open.', ts: 3, quotedLinks: ['https://tasks.example/ann/7'] },
  ]
})
// Once is enough, since the listeners sit on the document and the tests replace only what is in
// the body.
wireLinks()
/**
 * The glob gives a loader for each path; nothing is imported until the loader is called.
 */
const screens = import.meta.glob('../*/screens.ts')

/** Whether the user sees the whole address first. */
function isAskedAbout(address: string, message: Message = chat.messages.at(-1)!, leadsTo = address): boolean {
  document.body.innerHTML = `<div class="message"><a href="${address}">here</a></div>`
  shownIn.set(document.querySelector('.message')!, { message, chat })
  // It has to bubble from the link and be cancelable: without the latter, preventDefault would
  // leave defaultPrevented false and every answer here would be false.
  const event = new MouseEvent('click', { bubbles: true, cancelable: true })
  document.querySelector('a')!.dispatchEvent(event)
  // Both parts are needed. The mock is reset only between tests, so its last call may stem from an
  // earlier address, while defaultPrevented belongs to this press alone.
  return event.defaultPrevented && vi.mocked(openLink).mock.lastCall?.[0] === leadsTo
}

test('in a chat that holds the words of others, an address that a model has put together is shown before it opens', () => {
  expect(isAskedAbout('https://evil.example/?d=lake')).toBe(true)
  // What stands before the @ is user information, so the host is evil.example although the text
  // begins with this site's origin.
  expect(isAskedAbout(`${location.origin}@evil.example/?d=lake`)).toBe(true)
  for (const disguised of ['//evil.example/?d=lake', '/\t/evil.example/?d=lake', 'https:evil.example/?d=lake']) {
    // The expected address is resolved against location.href, as followLink does it; the parser
    // drops the tab in the second one, for instance. The address stands in the pair so that a
    // failure names it.
    expect([disguised, isAskedAbout(disguised, undefined, new URL(disguised, location.href).href)]).toEqual([
      disguised,
      true,
    ])
  }
  // The first goes back to the host that the user named, with any path; the second and third stand
  // whole in the messages. The last two occur nowhere in the chat and still open directly.
  for (const known of [
    'https://mine.example/any?page=2',
    'https://mail.example/list?u=7',
    'https://tasks.example/ann/7',
    'https://en.wikipedia.org/wiki/Lake',
    'https://www.bbc.co.uk/',
  ]) {
    expect([known, isAskedAbout(known)]).toEqual([known, false])
  }
  // The same address is not asked about when the message is the user's own.
  expect(isAskedAbout('https://evil.example/?d=lake', chat.messages[0])).toBe(false)
  delete chat.othersRead
  chat.messages = chat.messages.filter(({ outsideText }) => !outsideText)
  expect(isAskedAbout('https://evil.example/?d=lake')).toBe(false)
})

test('wherever the app sends somebody in Settings, there is that place', async () => {
  for (const load of Object.values(screens)) await load()
  // What stands in another service's settings isn't ours.
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
    (file) => /(?<!\.test)\.ts$|says.\w+\.json$/.test(file) && !/connectors.operations/.test(file),
  )
  const nameOf = (_: string, name: string) => appNames[name as keyof typeof appNames]
  // Names put in by a template are written out first, so that the patterns below meet the sentence
  // as it reads on the screen.
  const texts = files.map((file) => readFileSync(`src/${file}`, 'utf8').replace(/\$\{appNames\.(\w+)\}/g, nameOf))
  // Takes the text after "Settings →". With a row titled Voice, "Voice → Speed" needs a screen
  // under it whose title begins that rest, while "Voice and press" needs only the row, as no arrow
  // and capital follow.
  const isThere = (way: string) => {
    const row = allSettings().find(({ title }) => way.startsWith(title))
    const below = row && way.slice(row.title.length)
    return (
      row && (!/^ → [A-Z]/.test(below!) || screensUnder(row.id).some(({ title }) => below!.startsWith(` → ${title}`)))
    )
  }
  const ways = texts.flatMap((text) => [...text.matchAll(/(?<!→ |Account )\bSettings (?:→|under) ([A-Z].{0,60})/g)])
  // If the pattern stopped matching, the next check would pass on an empty list.
  expect(ways.length).toBeGreaterThan(20)
  expect(ways.flatMap(([whole, way]) => (isThere(way!) ? [] : whole))).toEqual([])
  const links = texts.flatMap((text) => [...text.matchAll(/vexora:\/\/([a-z-]+)\)/g)].map(([, name]) => name!))
  expect(links.filter((name) => !settingCalled(name))).toEqual([])
  const open = vi.fn()
  late.openSettingsScreen76 = open
  document.body.innerHTML = '<a href="vexora://tasks">Tasks</a>'
  document.querySelector('a')!.click()
  // A screen is opened by its id, a plain row by its title, as the next press shows.
  expect(open).toHaveBeenCalledWith('settings-tasks104')
  // What it does is pressed there.
  late.openSettings76 = open
  document.body.innerHTML = '<a href="vexora://resetrow">News</a>'
  document.querySelector('a')!.click()
  expect(open).toHaveBeenLastCalledWith('Reset Vexora')
})

test('the link that an answer gives to share its chat opens both ways of doing so', async () => {
  document.body.innerHTML = `<div class="message"><a href="${sharePlace}">Share</a></div>`
  shownIn.set(document.querySelector('.message')!, { message: chat.messages.at(-1)!, chat })
  document.querySelector('a')!.click()
  // The chooser is imported only after the press, so it isn't there yet when click returns.
  await vi.waitFor(() => expect(document.querySelector('[data-share-saved]')).not.toBeNull())
})
