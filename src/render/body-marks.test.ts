/*
 * Runs text and a KaTeX formula through `fmt` and `withCitations` together, so that the same "[1]"
 * is tested in both surroundings.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { libraries } from '#files/libraries'
import { withCitations } from '#render/body-marks'
import { fmt } from '#render/markdown'

test('a source is cited in the text, never in a formula', () => {
  libraries.maths = katex
  const { text } = withCitations(fmt('As told [1], $x_{[1]}$ grows [1].'), [{ url: 'https://a.example' }])
  expect(text.match(/data-cite/g)).toHaveLength(2)
  expect(text).toContain('x_{[1]}')
})
