/*
 * Checks that `valueLines` leaves out neither the end of a long text, nor what is in files, nor a
 * value that is false.
 */
import { expect, test } from 'vitest'
import { valueLines } from '#connectors/changes/lines-on-card'

const lines = (values: object) => valueLines({ ...values }, [], (name) => name)

test('nobody agrees to a text that isn’t shown: files with all that they say, and what is turned off', () => {
  // About 6,000 characters, well below the 50,000 at which a text is cut.
  const end = `${'a\n'.repeat(3000)}the end`
  expect(lines({ path: 'a.txt', content: end }).join('\n')).toContain('the end')
  const files = [
    { path: 'a.txt', content: 'One' },
    { path: 'b.txt', content: 'Two' },
  ]
  expect(lines({ files })).toEqual(['Files: a.txt\nOne\n\nb.txt\nTwo\n'])
  expect(lines({ name: 'lakes', private: false })).toEqual(['name: lakes', 'private: no'])
})
