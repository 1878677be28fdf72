/*
 * Types into the search fields of an opened page and reads the rows that are painted, so that
 * matching, counting, order and display are checked together. One test asks `chatHits` directly
 * instead. Chats are put straight into `state`, with their title as id.
 */
import { beforeEach, expect, test } from 'vitest'
import { chatHits, setChatSearch } from '#chats/lists/search'
import { clearChatSearch, wireSearch } from '#chats/lists/search-panel'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/**
 * Judges one text by itself, without any earlier search: the measure for the results that are
 * reached letter by letter.
 */
const holds = (text: string, query: string) => holdsWords(searchForm(text), searchWords(query))

// The page has to be open before `wireSearch`, which looks up its fields by id.
beforeEach(() => {
  freshState()
  openPage()
  wireSearch()
})

const byId = (id: string) => document.getElementById(id)!

function addChat(title: string, said: string[], fields: Partial<Chat> = {}): Chat {
  // Later messages get a higher `ts`, so the last one of a chat is its newest.
  const messages = said.map((content, place) => ({ role: 'user' as const, content, ts: place + 1 }))
  const chat = newChat(title, { id: title, messages, ...fields })
  state.chats[title] = chat
  return chat
}

function search(text: string, field = 'chatSearchInput'): void {
  const box = byId(field) as HTMLInputElement
  box.value = text
  // Setting `value` from code fires no event, and the search listens for `input`.
  box.dispatchEvent(new Event('input'))
}

/**
 * The heading is the first row. In a hit, title and excerpt run together: "a" and "Catalogue of
 * cats" give "aCatalogue of cats".
 */
const found = () => Array.from(byId('chatSearchResults').children, (row) => row.textContent)

// "concatenate" holds "cat" in its middle and is not found, whereas Chinese has no spaces between
// words and is found anywhere.
test('messages are found by the beginnings of their words, and parts of Chinese ones', () => {
  addChat('a', ['concatenate', 'Catalogue of cats', '我喜欢北京的秋天，北京很大'])
  const marked = () => Array.from(byId('chatSearchResults').querySelectorAll('mark'), (mark) => mark.textContent)
  search('cat')
  expect([found(), marked()]).toEqual([
    ['1 result', 'aCatalogue of cats'],
    ['Cat', 'cat'],
  ])
  search('北京')
  expect([found(), marked()]).toEqual([
    ['1 result', 'a我喜欢北京的秋天，北京很大'],
    ['北京', '北京'],
  ])
})

test('chats that were read in advance are searched alike', () => {
  addChat('a', ['A boat to Lisbon', '我喜欢北京'])
  byId('chatSearchInput').dispatchEvent(new Event('focus'))
  const count = (text: string) => {
    search(text)
    return found().length
  }
  // Two rows are the heading and one hit. Only the last word may be unfinished: "boat lisb" is
  // found, "boa lisbon" is not, and "oat" begins no word.
  expect(['boat lisb', '喜欢', 'boa lisbon', 'oat'].map(count)).toEqual([2, 2, 0, 0])
})

test('of many, the newest are shown', () => {
  addChat(
    'a',
    Array.from({ length: 45 }, (_, place) => `cat ${place}`),
  )
  search('Cat ')
  // The heading and 30 hits.
  expect(found()).toHaveLength(31)
  expect(found().slice(0, 2)).toEqual(['45 results — showing 30', 'acat 44'])
})

test('of very many, the newest are there at once, and all are counted right after', async () => {
  addChat('old', ['cat', 'dog', 'cat'])
  for (let place = 0; place < 480; place += 1) addChat(`c${place}`, Array(100).fill('cat'))
  addChat(
    'new',
    Array.from({ length: 2001 }, (_, place) => `cat ${place}`),
  )
  search('cat')
  // The plus says that other chats are still uncounted: at first just the 2001 messages of the
  // newest chat are in the number.
  expect(found().slice(0, 2)).toEqual(['2001+ results — showing 30', 'newcat 2000'])
  // 2 in "old", 480 times 100, and 2001 in "new" make 50003.
  await expect.poll(() => found()[0]).toBe('50003 results — showing 30')
  // Nothing of the searches for "cat" may linger when an unrelated word follows.
  search('cat 7')
  search('dog')
  expect(found()).toEqual(['1 result', 'olddog'])
})

test('titles come first, archived chats are found, and what is hidden is not', () => {
  addChat('My cat', ['cat'], { archived: true })
  addChat('Dog', ['no', 'the cat'])
  addChat('Secret cat', ['cat'], { ephemeral: true })
  addChat('Corrected', ['cat']).messages[0]!.hidden71 = true
  search('cat')
  // "My cat" also holds a message that matches, yet it is counted once, by its title.
  expect(found()).toEqual(['2 results', 'My catTitle match', 'Dogthe cat'])
})

test('the lists follow each letter, and there is one empty state at most', () => {
  addChat('Lisbon', ['hello'])
  const list = () => byId('drawerChatsList176').textContent
  search('isb')
  // Titles match in the middle of a word too, messages don't: "isb" keeps Lisbon in the list while
  // the results report nothing. With "zebra" the list speaks and the results stay empty.
  expect([found(), list()]).toEqual([['No messages match "isb".'], expect.stringContaining('Lisbon')])
  search('zebra')
  expect([found(), list()]).toEqual([[], 'No chats match that search.'])
  clearChatSearch()
  expect([found(), list()]).toEqual([[], expect.stringContaining('Lisbon')])
  expect(byId('chatSearchInput')).toHaveProperty('value', '')
})

test('a message that was edited is found by what it says now', () => {
  const chat = addChat('a', ['one', 'two'])
  search('one')
  // Changed in place, without telling the search, which must not answer from the old text.
  chat.messages[0]!.content = 'three'
  search('three')
  expect(found()).toEqual(['1 result', 'athree'])
})

test('with letters that are added, changed and taken away, the same is found as in one go', () => {
  const texts = ['a plan', 'planes and boats', 'the boat plan', 'xa京都', 'a京', 'plain', '東京都 plan b']
  addChat('q', texts)
  const queries = 'p|pl|pla|plan|plan b|plan bo|pla bo|plan bo|boat|plan |plan|a|a京|京|京都|a|b p|b pl'
  for (const query of queries.split('|')) {
    // Each query follows the one before without a reset, so that whatever is carried over from it
    // is put to the test.
    setChatSearch(query)
    const expected = texts.filter((text) => holds(text, query.trim()))
    expect([query, chatHits().messageCount]).toEqual([query, expected.length])
  }
})

test('the text of a message stays text', () => {
  addChat('a', ['x &lt;b&gt; "cat" <img src=x onerror=alert(1)> & co'])
  search('cat', 'chatsPanelSearch175')
  // Entities that were typed stay as they are. The image tag is dropped, which leaves the two
  // spaces that stood around it.
  expect(byId('chatsPanelHits').querySelector('small')?.textContent).toBe('x &lt;b&gt; "cat"  & co')
})
