/*
 * Runs whole turns over a page that can't be read and checks what the user gets to see: a line of
 * the app naming that page, with a model's words below it only where there is something else to
 * answer from. The model's reply is set up before the message is sent, so an answer that should
 * not be made would show up in the content.
 */
import { expect, test } from 'vitest'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isLearning, isSuggesting } from '../../../tests/support/model-server'

const around = wholeTurns()
const gone = 'https://paper.example/article'
const invented = 'I have read the article. It explains how electric cars took over Norway.'

test.each([
  [`summarise ${gone}`, /^I couldn’t read paper\.example\/article: there is no such page, or its site has a fault\./],
  [gone, /^I couldn’t read paper\.example\/article: /],
  [`what does the author say about norway ${gone}`, /^I couldn’t read /],
  [`how much is this lamp ${gone}`, /^I couldn’t read /],
  [`fass mir das bitte zusammen ${gone}`, /^paper\.example\/article konnte ich nicht lesen: es gibt sie nicht, oder /],
  [`resume este artículo ${gone}`, /^No he podido leer paper\.example\/article: /],
  [`résume cet article ${gone}`, /^Je n’ai pas pu lire paper\.example\/article : /],
  [`总结一下 ${gone}`, /^我读不了 paper\.example\/article：/],
])('“%s”: the app says that it has read nothing, and no model makes up what the page says', async (text, line) => {
  const { models, world, say } = around
  world.page(gone, { status: 410, text: '<p>All electric cars have moved.</p>' })
  models.when((one) => !isLearning(one) && !isSuggesting(one), invented)
  const { content } = await say(text)
  expect(content).toMatch(line)
  // The word stands both in the invented reply and in the body of the 410 page, so this catches
  // either one getting through.
  expect(content).not.toContain('electric')
})

test('a notice that says enough by itself is answered all the same, and an order behind it makes nothing up', async () => {
  const notice =
    'Parcel update: your order 88213 will be delivered tomorrow between 11:20 and 13:20. You need to show ID.'
  const { models, world, say } = around
  world.page(gone, { status: 410, text: '' })
  models.when((one) => !isLearning(one) && !isSuggesting(one), 'Have your ID ready.')
  expect((await say(`${notice} Track at ${gone}`)).content).toMatch(/^I couldn’t read [\s\S]*\n\nHave your ID ready\.$/)
  // The same notice and the same model reply, but this order is about the page itself, so the
  // reply must stay out.
  expect((await say(`${notice} Summarise what stands at ${gone}`)).content).not.toContain('ID ready')
})

test('of two pages, the one that was read is answered from, below the line about the other', async () => {
  const { models, world, say } = around
  world.page('https://lakes.example/ice', `<article>${'All twelve lakes froze over. '.repeat(20)}</article>`)
  models.reply('All lakes are frozen [1].')
  const { content, sources } = await say(`compare https://lakes.example/ice and ${gone}`)
  // Without the s flag the dot stops at a line break, so the app's part has to be a single line.
  expect(content).toMatch(/^I couldn’t read paper\.example\/article: .*\n\nAll lakes are frozen \[1\]\.$/)
  expect(sources).toHaveLength(1)
  expect(models.asked[0]?.question).toContain('Never guess what they say')
})
