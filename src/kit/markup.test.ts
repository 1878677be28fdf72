/*
 * Checks what `html` escapes, what it passes on and what it drops.
 */
import { expect, test } from 'vitest'
import { html } from '#kit/markup'

test('values are escaped, markup and lists of it are not', () => {
  const rows = ['<b>', '"&"'].map((name) => html`<li title="${name}">${name}</li>`)
  // The number 0 is kept, though null and false leave nothing.
  expect(html`<ul>${rows}</ul>${null}${false}${0}`.text).toBe(
    '<ul><li title="&lt;b&gt;">&lt;b&gt;</li><li title="&quot;&amp;&quot;">&quot;&amp;&quot;</li></ul>0',
  )
  // What would read as "moc.knab".
  expect(html`${'\u202Ebank.com'}`.text).toBe('bank.com')
})
