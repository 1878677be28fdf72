/*
 * Checks that cutting a text at its fences loses nothing, and that a new fence outlasts those
 * inside it.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { inFence, stretches } from '#rules/answers/fences'

test('code and plain text take turns', () => {
  // The last backticks follow a word, so they open no block; unclosed, they still run to the end
  // as code.
  expect(stretches('Run:\n```sh\nls\n```\nor ```')).toEqual([
    { fenced: false, text: 'Run:\n' },
    { fenced: true, text: '```sh\nls\n```' },
    { fenced: false, text: '\nor ' },
    { fenced: true, text: '```' },
  ])
  expect(stretches('')).toEqual([])
})

test('joined again they are the text', () => {
  const text = fc
    .array(fc.constantFrom('`', '``', '```', '````', '~~~', 'a', ' ', '\n'))
    .map((pieces) => pieces.join(''))
  fc.assert(
    fc.property(
      text,
      (written) =>
        stretches(written)
          .map((stretch) => stretch.text)
          .join('') === written,
    ),
  )
})

test('a text in a fence cannot close it', () => {
  expect(inFence('ls', 'sh')).toBe('```sh\nls\n```')
  const readme = 'Run:\n````md\n```sh\nls\n```\n````'
  // The longest run inside is four backticks, so the fence takes five and no inner run can close
  // it.
  expect(stretches(inFence(readme))).toEqual([{ fenced: true, text: `\`\`\`\`\`\n${readme}\n\`\`\`\`\`` }])
})
