import { expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import { lvDeliverDownloads76 } from '#browser/run/files'
import { newRun } from '#browser/task/record'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn() }))

test('a file that came into the chat before the page was loaded anew does not come again', async () => {
  freshState()
  const file = { url: 'https://shop.example/bill.pdf', name: 'bill.pdf', at: 5 }
  vi.mocked(lvAct102).mockResolvedValue({ downloads: [{ ...file, state: 'done' }] } as never)
  const lvTask = { sessionId: 's1', downloads76: [file] }
  const run = { ...newRun(), pageState: { url: file.url, title: '', downloaded: 1 } }
  expect(await lvDeliverDownloads76(lvTask, { role: 'assistant', content: '', ts: 1, lvTask }, run as never)).toBe('')
  expect(lvAct102).toHaveBeenCalledTimes(1)
})
