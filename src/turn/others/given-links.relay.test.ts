/*
 * Plays whole turns with a scripted model to settle when a link in the user's message is
 * requested. Each case serves a page at the link, says something about it and counts the requests
 * that reached its host. The first table wants none until the user presses the offered button, the
 * second wants the page read at once, and the third looks only at the preview card.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { maybeFetchPreview159 } from '#chats/messages/link-preview'
import { noteBrought } from '#chats/writing/composer'
import { openChat } from '#core/state'
import { state as fleet } from '#relay/nodes'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

const confirms = 'https://bank.example/confirm?token=K7QX2M9PLW3ZV8'
const leaves = 'https://club.example/newsletter/unsubscribe?u=17'
const article = 'https://news.example/court-rejects-appeal-81234567?utm_source=mail'
const document = 'https://files.example/download?token=ab12cd34ef'

beforeEach(async () => {
  fleet.health = { [`${location.origin}/relay`]: await (await fetch(`${location.origin}/relay/health`)).json() }
  // Vitest runs a returned function after the test, so the fleet's health doesn't carry over into
  // other tests.
  return () => {
    fleet.health = {}
  }
})

/**
 * Counts by host, not by full address: a request to bank.example under another path would count as
 * well. The slashes on both sides keep a mere part of a host from matching.
 */
const opened = (link: string) => around.world.asked.filter(({ who }) => link.includes(`//${who}/`)).length

/** The model looks at the link as well, if it can. */
function pageAt(link: string): void {
  noteBrought(link)
  around.world.page(link, `<title>Ice</title><article>${'The ice is 30 cm thick. '.repeat(20)}</article>`)
  // The two tool calls are given only once for each page. In the first row below the model has
  // already come to “It is about ice.” before the button is pressed, so the request counted
  // afterwards doesn't come from these calls.
  let isDone = false
  around.models.when(isAnswering, () => {
    if (isDone) return 'It is about ice.'
    isDone = true
    return {
      calls: [
        { name: 'fetch_url', arguments: { url: link } },
        { name: 'run_command', arguments: { command: `curl -s '${link}'` } },
      ],
    }
  })
}

// The last pattern allows no line break: a bare link gets the one line and no answer of the model
// below it.
test.each([
  ['Is this link safe?', confirms, /^I haven’t opened bank\.example\. [\s\S]*\n\nIt is about ice\.$/],
  ['Ist das Betrug?', confirms, /^bank\.example habe ich nicht geöffnet/],
  ['Check whether this is from my bank:', confirms, /^I haven’t opened/],
  ['C’est une arnaque ?', leaves, /^Je n’ai pas ouvert club\.example/],
  ['我能相信这个链接吗？', confirms, /^我没有打开 bank\.example/],
  ['', confirms, /^I haven’t opened bank\.example\.[^\n]*$/],
])('whoever writes “%s” of %s has not opened it by that, and may have it opened', async (text, link, line) => {
  pageAt(link)
  const answer = await around.say(`${text} ${link}`.trim())
  expect(answer.content).toMatch(line)
  expect(opened(link)).toBe(0)
  const [button] = answer.options104!.options
  expect((await around.say(button!.text, openChat()!.id)).content).toContain('It is about ice.')
  expect(opened(link)).toBeGreaterThan(0)
})

test.each([
  ['Summarise', confirms],
  ['Öffne das und sag mir, was dort steht:', confirms],
  ['Accept this invitation:', 'https://party.example/invite/accept?id=4711'],
  ['What does it say?', document],
  ['What is this about?', article],
  ['Ist das echt?', article],
  ['', article],
])('for “%s” %s is read, and nothing asked', async (text, link) => {
  pageAt(link)
  const { content, options104 } = await around.say(`${text} ${link}`.trim())
  expect(content).toContain('It is about ice.')
  expect(options104).toBeUndefined()
  expect(opened(link)).toBeGreaterThan(0)
})

test.each([
  ['Remind me tomorrow at 8 to think about this', leaves, 0],
  ['Bitte nicht öffnen, nur notieren:', 'https://banco.example/account/verify-email/8812345', 0],
  ['Remind me tomorrow at 8 to read this', article, 1],
])('standing in a message, as in “%s”, %s is looked at %s times for its card', async (text, link, times) => {
  around.world.page(link, '<title>Ice</title>')
  around.models.when(isAnswering, 'Fine.')
  await around.say(`${text} ${link}`)
  // An expected 0 satisfies waitFor at its first try, so the previews are asked for and awaited
  // before anything is counted.
  await Promise.all(openChat()!.messages.map(maybeFetchPreview159))
  await vi.waitFor(() => expect(opened(link)).toBe(times))
})
