/*
 * Saves visits to local storage and reads them back, as a list with the newest first and as the
 * line told to the model. `state.currentChatId` both labels a visit when it is saved and picks the
 * visits to tell.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  MC_SESSIONS_KEY143,
  mcSaveSession143,
  mcSessions143,
  myChromeHistoryContext143,
} from '#browser/chrome/visited-pages'
import { state } from '#core/state'

beforeEach(() => {
  localStorage.clear()
  state.currentChatId = 'a'
})

const save = (...urls: string[]) => {
  for (const lastUrl of urls) mcSaveSession143({ lastUrl })
}

test('a chat hears of its own latest pages, and of nobody else’s', () => {
  // The newest five visits are taken before the one without an address is dropped, so four are
  // told and page 1 is not.
  save('https://1.example/', 'https://2.example/', '', 'https://3.example/', 'https://4.example/', 'https://5.example/')
  const told = [5, 4, 3, 2].map((place) => `https://${place}.example/`).join(', ')
  expect(myChromeHistoryContext143()).toBe(
    `[My Chrome history — pages opened in your Chrome in earlier turns: ${told}. A follow-up about one of these pages is about the page already open there.]`,
  )
  state.currentChatId = 'b'
  expect(myChromeHistoryContext143()).toBe('')
  // With no current chat nothing is filtered out.
  state.currentChatId = null
  expect(myChromeHistoryContext143()).toContain('5.example')
})

test('fifty are kept, with ten places each, and what is damaged is begun anew', () => {
  // A record in place of the list is read as no visits, and the next save writes over it.
  localStorage.setItem(MC_SESSIONS_KEY143, '{"no": "list"}')
  const destinations = Array.from({ length: 12 }, (_, place) => ({ url: `https://${place}.example/`, ok: true }))
  mcSaveSession143({ lastUrl: 'https://first.example/', destinations })
  expect(mcSessions143()).toMatchObject([{ lastUrl: 'https://first.example/', tabId: null, mode: 'mychrome' }])
  expect(mcSessions143()[0]!.destinations).toHaveLength(10)
  // These make 51 with the one before, so the oldest, `first.example`, falls out.
  save(...Array.from({ length: 50 }, (_, place) => `https://${place}.example/`))
  expect(mcSessions143()).toHaveLength(50)
  expect(mcSessions143().at(-1)!.lastUrl).toBe('https://0.example/')
})
