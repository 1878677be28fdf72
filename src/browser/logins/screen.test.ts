/*
 * Drives the screen of saved logins through its exported handlers, against a fake vault that lives
 * in this file. The mocked relay answers from `saved`, notes the vault calls in `asked`, and
 * throws as soon as `trouble` holds a text. The tests paint by hand, so they call `show` or
 * `shown` after a press before they look at the page. The screen keeps its state in its module
 * between tests, which is why `opened` runs before each of them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { draw, opened, presses } from '#browser/logins/screen'
import { late } from '#core/late'
import { state } from '#core/state'
import * as dialogs from '#kit/dialogs'
import { paint } from '#kit/markup'
import { lvPost5 } from '#relay/live-view'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))

let saved: { host: string; username: string }[]
let asked: [string, Record<string, unknown>][]
let trouble = ''

beforeEach(async () => {
  document.body.innerHTML = '<main></main>'
  saved = [{ host: 'a.example', username: '<b>ann</b>' }]
  asked = []
  trouble = ''
  vi.mocked(lvPost5).mockImplementation((async (path: string, body: Record<string, unknown>) => {
    if (path === '/vault/token') return { ok: true, token: 't', expiresAt: 0 }
    // Noted before the failure below, so a call that fails can be counted too. Token requests have
    // returned by now and stay out.
    asked.push([path, body])
    if (trouble) throw new Error(trouble)
    if (path === '/vault/add') saved.push({ host: String(body.host), username: String(body.username) })
    if (path === '/vault/delete') saved = saved.filter(({ host }) => host !== body.host)
    // Copies, so that the screen doesn't hold the very objects of the fake store.
    return { ok: true, entries: saved.map((entry) => ({ ...entry })) }
  }) as never)
  await opened()
  show()
})

const main = () => document.querySelector('main')!
const show = () => paint(main(), draw())
/**
 * The user name is given with tags in it: reading them back as plain text proves that they were
 * escaped and made no element.
 */
const shown = () => {
  show()
  return Array.from(main().querySelectorAll('[data-press=open]'), (row) => row.textContent.replace(/\s+/g, ' ').trim())
}
const status = () => main().querySelector('[role=status]')!.textContent
const type = (fields: Record<string, string>) => {
  for (const [name, text] of Object.entries(fields))
    main().querySelector<HTMLInputElement>(`[name=${name}]`)!.value = text
  return presses.save('', main().querySelector('form')!)
}

test('a login is saved under its bare host, and the password leaves the page', async () => {
  expect(shown()).toEqual(['a.example <b>ann</b>'])
  presses.add()
  await type({ site: ' https://Shop.example/login?x ', username: '', password: ' one ' })
  const added = asked.find(([path]) => path === '/vault/add')
  expect(added).toMatchObject(['/vault/add', { host: 'shop.example', username: '', password: ' one ' }])
  // `save` doesn't wait for the new list, so the second row turns up later.
  await vi.waitUntil(() => shown().length === 2)
  expect(main().querySelector<HTMLInputElement>('[name=password]')!.value).toBe('')
  presses.open('shop.example')
  show()
  expect(main().textContent).toContain('—')
  expect(main().innerHTML).not.toContain(' one ')
})

test.each([
  { site: 'https:///', password: 'x' },
  { site: ' ', password: 'x' },
  { site: 'a.example', password: '' },
])('%j is not enough', async (fields) => {
  const before = asked.length
  await type(fields)
  show()
  expect([status(), asked.length]).toEqual(['A site and a password are needed.', before])
})

test('one is deleted after a yes, and the rest stays when the server fails', async () => {
  const confirm = vi.spyOn(dialogs, 'confirmDlg132').mockResolvedValue(false)
  presses.open('a.example')
  await presses.remove()
  expect(asked.map(([path]) => path)).not.toContain('/vault/delete')
  confirm.mockResolvedValue(true)
  trouble = 'timeout'
  await presses.remove()
  show()
  expect(status()).toBe('Delete failed (it took too long).')
  // The second read fails as well, yet the row stays: a failed read leaves the former entries
  // alone.
  await opened()
  expect([shown(), status()]).toEqual([['a.example <b>ann</b>'], 'The store could not be reached (it took too long).'])
  trouble = ''
  presses.open('a.example')
  await presses.remove()
  await vi.waitUntil(() => shown().length === 0)
  expect(main().textContent).toContain('No saved logins yet.')
})

test('the key of an own model stands there too, and is removed with it', async () => {
  state.vaultModels87 = [{ ref: 'groq_gpt', displayName: 'GPT-OSS', serviceName: 'Groq' }]
  const [gone, forgotten] = [vi.fn(async () => ({ ok: true as const })), vi.fn(async () => {})]
  Object.assign(late, { deleteVaultModel87: gone, vaultModelRemoveLocal87: forgotten })
  vi.spyOn(dialogs, 'confirmDlg132').mockResolvedValue(true)
  show()
  expect(main().textContent).toContain('GPT-OSS / via Groq')
  await presses.removeModel('groq_gpt')
  expect([gone.mock.calls, forgotten.mock.calls]).toEqual([[['groq_gpt']], [['groq_gpt']]])
})
