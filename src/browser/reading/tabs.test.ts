/*
 * Takes read tabs through page loads the way the assistant does and checks the history, pictures
 * and stored copy they leave behind. The tests share the module objects `bp95` and `state` as well
 * as localStorage, so the setup resets them all. Which chat receives a page depends on the answers
 * that are running, which is why some reads stand between `genStart` and `genEnd81`.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  activeTab,
  arrive,
  begin,
  bp95,
  closeTab,
  fail,
  openTab,
  picture,
  restoreTabs,
  step,
  tabFor,
  tabsOf,
} from '#browser/reading/tabs'
import { createChat } from '#chats/chat'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  localStorage.clear()
  freshState()
  state.currentChatId = createChat()
  // `restoreTabs` returns at once while there are tabs, so the list is emptied first. With nothing
  // stored it leaves one empty tab, which the first read then fills.
  bp95.tabs = []
  restoreTabs()
})

const page = (name: string) => `https://${name}.example/`

/** As when the assistant reads it. */
function read(name: string, tab = tabFor(page(name))) {
  // The order matters: `begin` marks the tab as pending, so `picture` only sets the shot, and
  // `arrive` then caches it with the title and address of the page.
  begin(tab, page(name))
  picture(tab, `picture of ${name}`)
  arrive(tab, { url: page(name), title: name, state: 'ok' })
  return tab
}
const titles = () => tabsOf().map(({ title }) => title)

test('each page has its tab, five at most, and one that is read again stays where it is', () => {
  for (const name of ['a', 'b', 'c', 'd', 'e']) read(name)
  expect([titles(), activeTab().title, openTab()]).toEqual([['a', 'b', 'c', 'd', 'e'], 'e', null])
  // `tabFor` returns a tab that already has the page before it reaches `activate`, so "e" stays in
  // view.
  read('b')
  expect(activeTab().title).toBe('e')
  // With five tabs and none empty, `tabFor` takes the first whose `pending96` is 0. That is now
  // the second tab, so "f" replaces "b".
  begin(bp95.tabs[0]!, page('a'))
  // The first one is at work.
  read('f')
  expect([titles(), activeTab().title]).toEqual([['a', 'f', 'c', 'd', 'e'], 'f'])
})

test('Back shows the picture that is there, and a new page drops those ahead', () => {
  const tab = read('a')
  read('b', tab)
  read('c', tab)
  expect([step(tab, -1), tab.shot, step(tab, -1), tab.shot]).toEqual([true, 'picture of b', true, 'picture of a'])
  // Without a cached picture `step` returns false and moves neither the address nor `hIndex`.
  tab.cache.clear()
  expect([step(tab, 1), tab.url]).toEqual([false, page('a')])
  begin(tab, page('b'))
  fail(tab, 'It did not open.')
  expect([tab.url, tab.hIndex]).toEqual([page('a'), 0])
  begin(tab, page('b'))
  // Place 1 overwrites that entry and keeps "c" ahead of it. The read of "d" gives no place, so
  // the history is cut after index 1 and "d" is appended.
  arrive(tab, { url: page('b'), title: 'b', state: 'ok' }, 1)
  expect(tab.history).toEqual([page('a'), page('b'), page('c')])
  read('d', tab)
  expect(tab.history).toEqual([page('a'), page('b'), page('d')])
})

test('what does not open leaves the page before it', () => {
  const tab = read('a')
  begin(tab, page('b'))
  // `begin` has already blanked title and shot for the new address; `fail` brings them back from
  // the cache entry of `history[hIndex]`.
  fail(tab, 'It did not open.')
  expect(tab).toMatchObject({ url: page('a'), title: 'a', shot: 'picture of a', pending96: 0 })
})

test('a first page that did not open can be read again, and is one to come back to', () => {
  const tab = tabFor(page('a'))
  begin(tab, page('a'))
  // The history is still empty and `hIndex` is -1, so there is nothing to go back to and the tab
  // keeps the address. `arrive` with place -1 then appends it as the first entry.
  fail(tab, 'It did not open.')
  begin(tab, page('a'))
  arrive(tab, { url: page('a'), title: 'a', state: 'ok' }, tab.hIndex)
  read('b', tab)
  expect([tab.history, tab.hIndex]).toEqual([[page('a'), page('b')], 1])
})

test('the tabs are there after a reload, without their pictures', () => {
  read('a')
  read('b')
  closeTab(bp95.tabs[0]!.id)
  read('c')
  bp95.tabs = []
  restoreTabs()
  expect([titles(), activeTab().title, activeTab().shot]).toEqual([['b', 'c'], 'c', ''])
  // `tabsOf` gives a filtered copy, so closing tabs does not disturb the loop. Closing the last
  // one creates an empty tab in its place.
  for (const { id } of tabsOf()) closeTab(id)
  expect(titles()).toEqual([''])
  // Only the third entry survives: the second has no chat. Its index 9 is cut to -1 because it has
  // no history, so the history is rebuilt from its address with index 0.
  const kept = `{"tabs":[7,{"url":"https://old.example/"},{"chatId":"${state.currentChatId}","url":"https://a.example/","hIndex":9}]}`
  localStorage.setItem('vexora_bp95', kept)
  bp95.tabs = []
  restoreTabs()
  expect(bp95.tabs).toMatchObject([{ url: page('a'), history: [page('a')], hIndex: 0 }])
})

test('each chat has its own, also the one that is answered while another is open', () => {
  const first = state.currentChatId!
  state.chats[first]!.messages.push({ role: 'user', content: 'Hello', ts: 1 })
  for (const name of ['a', 'b', 'c', 'd', 'e']) read(name)
  const second = createChat()
  state.currentChatId = second
  // `activeTab` runs first and creates the empty tab that `titles` then finds.
  expect([activeTab().url, titles()]).toEqual(['', ['']])
  const turn = genStart(first)
  // The first chat is the one being answered and has five tabs, so "late" replaces its "a" and the
  // open chat gains nothing.
  read('late')
  genEnd81(turn)
  expect(titles()).toEqual([''])
  read('own')
  expect([titles(), activeTab().title]).toEqual([['own'], 'own'])
  bp95.tabs = []
  restoreTabs()
  expect(titles()).toEqual(['own'])
  state.currentChatId = first
  expect(titles()).toEqual(['late', 'b', 'c', 'd', 'e'])
  // Nothing of a temporary chat stays, nor of one that was deleted.
  state.chats[first]!.ephemeral = true
  // The flag takes effect at the next write: reading "more" stores the tabs again, this time
  // without those of the first chat.
  state.currentChatId = second
  read('more')
  expect(localStorage.getItem('vexora_bp95')).not.toContain('late')
})

test('what is read for another chat leaves the tab in view as it is', () => {
  const other = state.currentChatId!
  state.chats[other]!.messages.push({ role: 'user', content: 'Hello', ts: 1 })
  state.currentChatId = createChat()
  const first = read('a')
  read('b')
  // The older tab is chosen on purpose. Had the read for the other chat changed `activeId`,
  // `activeTab` would fall back to the latest tab here, "b".
  bp95.activeId = first.id
  const turn = genStart(other)
  read('late')
  genEnd81(turn)
  expect(activeTab().title).toBe('a')
})

test('however many chats have their pages, few pictures are held', () => {
  for (let chat = 0; chat < 12; chat += 1) {
    state.currentChatId = `chat-${chat}`
    const tab = tabFor(page('0'))
    // Five tabs with 20 pictures each reach 100. The first picture of the sixth makes 101, so
    // `keepShot` empties another tab that is not active, leaving 81.
    for (let place = 0; place < 20; place += 1) read(String(place), tab)
  }
  expect(bp95.tabs.reduce((sum, { cache }) => sum + cache.size, 0)).toBeLessThanOrEqual(100)
})
