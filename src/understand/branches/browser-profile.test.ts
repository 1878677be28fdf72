/*
 * Checks what useBrowser and readPage hand to lvBranch2, which is replaced so that no browser
 * opens. The understanding is written by hand, as a model might give it, so the tests cover what
 * is made of it together with the user's own words: the profile and the address or search.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lvBranch2 } from '#browser/carry-out'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import type { Asked } from '#talk/given-to-branches'
import { useBrowser } from '#understand/branches/browser'
import { readPage } from '#understand/branches/read-page'
import { freshState } from '../../../tests/support/fresh-state'

// The rest of the module stays real, because useBrowser also takes taskMeant from it.
vi.mock(import('#browser/carry-out'), async (real) => ({ ...(await real()), lvBranch2: vi.fn() }))

beforeEach(() => {
  freshState()
  // Only these names can be recognised, so “my LinkedIn profile” gives no profile at all.
  state.browserProfiles107 = ['shared', 'work']
  late.isBrowserReady = async () => true
  late.readUrlDeterministic20 = vi.fn(async () => ({ handled: true }))
})

test.each([
  ['Check shop.example for new orders with my work profile', 'work'],
  ['Schau mit meinem work-Profil auf shop.example nach neuen Bestellungen', 'work'],
  ['Mira en shop.example si hay pedidos nuevos con mi perfil work', 'work'],
  ['Check shop.example for new orders with my LinkedIn profile', undefined],
])('“%s” is done with the sign-ins of %s', async (text, profile) => {
  const chat = newChat()
  state.currentChatId = chat.id
  const lifecycle = { action: 'open', url: 'shop.example', instruction: text }
  const asked = { chat, text, said: text, fromUser: true, generation: { controller: new AbortController() } }
  await useBrowser({ ...asked, understanding: { intent: 'browser_lifecycle', lifecycle } } as unknown as Asked)
  expect(vi.mocked(lvBranch2).mock.lastCall?.[0].profile).toBe(profile)
  // Without this, the call made by useBrowser could pass for the one expected of readPage.
  vi.mocked(lvBranch2).mockClear()
  await readPage({ ...asked, understanding: { intent: 'url_read', url: 'shop.example' } } as unknown as Asked)
  expect(vi.mocked(lvBranch2).mock.lastCall?.[0].profile).toBe(profile)
})

// “ebay.com: used bike trailers” is no address as a whole, so the address is picked out of it. The
// library's website holds none and becomes a search, while “it” names nothing to search for.
test.each([
  ['ebay.com: used bike trailers', 'look on ebay for a used bike trailer', { url: 'ebay.com' }],
  [
    'website of the city library',
    'see on their site when the city library closes',
    { url: '', search: 'website of the city library' },
  ],
  ['it', 'open it', { url: '' }],
])('a model that calls a site “%s” has it found', async (url, text, found) => {
  const chat = newChat()
  state.currentChatId = chat.id
  const understanding = { intent: 'browser_lifecycle', lifecycle: { action: 'open', url, instruction: text } }
  const asked = { chat, text, said: text, fromUser: true, generation: { controller: new AbortController() } }
  await useBrowser({ ...asked, understanding } as unknown as Asked)
  const { url: opened, search } = vi.mocked(lvBranch2).mock.lastCall![0]
  expect({ url: opened, ...(search && { search }) }).toEqual(found)
})
