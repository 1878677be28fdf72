/*
 * Checks which typed addresses lead to a question before a server is used, and which host that
 * question names.
 */
import { expect, test, vi } from 'vitest'
import { confirmDlg132 } from '#kit/dialogs'
import { isTrusted } from '#kit/whose-server'

// The user says no here, so a true answer means that nobody was asked.
vi.mock('#kit/dialogs', () => ({ confirmDlg132: vi.fn(async () => false) }))

test.each([
  ['my computer', ''],
  ['nas', ''],
  ['nas:11434/v1', ''],
  ['192.168.1.7:1234', ''],
  ['http://localhost:1234/v1', ''],
  ['zorg.example/v1', 'zorg.example'],
  [' zorg.example:8443/v1', 'zorg.example'],
  ['https://nas.com', 'nas.com'],
])('whoever types “%s” is asked about “%s”', async (address, host) => {
  // The rows share one mock.
  vi.mocked(confirmDlg132).mockClear()
  expect(await isTrusted(address, 'it all')).toBe(!host)
  expect(vi.mocked(confirmDlg132).mock.calls.map(([title]) => title)).toEqual(
    host ? [`Do you know who runs ${host}?`] : [],
  )
})
