/*
 * Needs libraries.maths to be unset at the start, so that typesetLater has to load the typesetter
 * and repaint the formulas already on the page.
 */
import { expect, test, vi } from 'vitest'
import { paint } from '#kit/markup'
import { fmt } from '#render/markdown'

test('a formula stands in plain signs until the typesetter has come, and is typeset from then on', async () => {
  const text = 'So $a \\times b^2$ is it.'
  paint(document.body, fmt(`${text}\n\n$$c^2$$`))
  expect(document.body.textContent.replace(/\s+/g, ' ').trim()).toBe('So a × b² is it. c²')
  await vi.waitFor(() => expect(document.querySelector('.katex annotation')?.textContent).toBe('a \\times b^2'))
  expect(document.querySelector('[data-formula]')).toBeNull()
  expect(Array.from(document.querySelectorAll('.katex-display annotation'), ({ textContent }) => textContent)).toEqual([
    'c^2',
  ])
  // By now typeset finds the typesetter, so new markup needs no second pass.
  expect(fmt(text).text).toContain('class="katex"')
})
