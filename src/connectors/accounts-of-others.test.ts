import { expect, test } from 'vitest'
import { warnOfOthersData } from '#connectors/accounts-of-others'
import type { Chat } from '#core/records'

test.each([
  ['Ben alone', ['Ben@lake.example'], false],
  ['Ben and somebody else', ['ben@lake.example', 'ann@lake.example'], true],
  ['whose address is a part of his', ['en@lake.example'], true],
])('a code of Ben’s mail is told before it goes to %s: %s', (_, to, isTold) => {
  const messages = [
    { role: 'user', content: 'What does Ben want?', ts: 1 },
    { role: 'assistant', content: 'He has sent the code 558213.', ts: 2, whence: 'From the mail of ben@lake.example.' },
  ]
  const warning = warnOfOthersData({ id: 'c', messages, othersRead: true } as Chat, 'The code is 558213.', to)
  expect(warning).toBe(isTold ? 'From the mail of ben@lake.example: 558213' : '')
})
