/*
 * Checks how replies that deny having results are told from real answers, and how results are
 * shown without a model. The cases go from the wording alone, through words shared with the
 * results, to the formatted text.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { denial16, isAnswer, usesResults16 } from '#tools/live/denied-results'
import { formatToolReply } from '#tools/what-was-found'

const news =
  '[TOOL RESULTS — WEB SEARCH — cite the URLs you use]\n1. The lakes are frozen https://lakes.example/a since Monday'

// True comes from the opening words, before a model is asked. Null means that they didn't settle
// it and that asking brought neither yes nor no.
test.each([
  ['Yes, it is up.', true],
  ['Ja, die Seite ist erreichbar.', true],
  ['是的，网站可以访问。', true],
  ['对不起，我没有实时数据。', null],
  ['好的，但是我没有实时数据。', null],
  ['Si quieres, míralo tú mismo.', null],
  ['Si vous voulez, regardez vous-même.', null],
])('words alone tell that “%s” answers whether a site is up: %s', async (reply, answer) => {
  expect(await isAnswer(newChat('Any'), 'Is lake.example up?', reply, new AbortController().signal)).toBe(answer)
})

test('a denial is told from an answer', () => {
  expect(denial16("I don't have any web results for that.")).toBe(true)
  expect(denial16('I don’t have access to results.')).toBe(true)
  expect(denial16('The results are in: the lakes are frozen.')).toBe(false)
  expect(usesResults16('Yes, the lakes are frozen.', news, 'Lakes?')).toBe(true)
  // “lakes are frozen” stands in the results, but in the question as well, so it proves nothing.
  expect(usesResults16('I know nothing of the lakes are frozen.', news, 'Is it true that the lakes are frozen?')).toBe(
    false,
  )
})

test('what was found is shown without a model, and failures are told apart', () => {
  // The headers go, the link gets its own line, and of the JSON just the text under “data” is
  // left.
  expect(formatToolReply(`${news} it says\n\n[TOOL RESULTS — SPORTS]\n{"data": "Two games"}`, 'Lakes?')).toBe(
    '**Live results for:** Lakes?\n\n1. The lakes are frozen\nhttps://lakes.example/a\nsince Monday it says\n\nTwo games',
  )
  const down = '[TOOL RESULTS — SPORTS]\nSports providers are unreachable right now. Try again in a minute.'
  expect(formatToolReply(down, 'Scores')).toMatch(/^The sources are unreachable/)
  expect(formatToolReply('[TOOL RESULTS — NEWS]\nNo articles returned.', 'News')).toBe('Nothing found for that.')
})
