/*
 * Notes four looks at one page and checks what each adds: both lines at first, nothing for a
 * repeat, then one line per change.
 */
import { expect, test } from 'vitest'
import { openShownSoFar } from './shown-so-far'

test('a box that is ticked once more is told again, and a line that only stands there isn’t', () => {
  const shown = openShownSoFar()
  const [on, off] = ['[☑] Tell the others', '[☐] Tell the others']
  const news = [on, on, off, on].map((line) => {
    const upTo = shown.upTo()
    shown.note('https://a.example/', `We open at nine\n${line}`)
    return shown.linesSince(upTo)
  })
  expect(news).toEqual([['We open at nine', on], [], [off], [on]])
})
