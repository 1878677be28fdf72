/*
 * Runs siteFrom on one answer that quotes outside text and checks which of its links gets opened,
 * whether the model's pick stands or gives way to the link at the head of the entry.
 */
import { expect, test } from 'vitest'
import type { Chat, Message } from '#core/records'
import { siteFrom } from '#turn/others/anew/values/site-read'

const [agenda, form, issue] = ['https://lake.example/agenda', 'https://lake.example/form', 'https://lake.example/a/b/7']

// Ann's lines open with a name and no bracketed link, so headOfEntry finds nothing there; in the
// last row it captures the issue's address.
test.each([
  ['the second link', form, `- **Ann** · 9:00: ${agenda} ${form}`, form],
  ['the form', form, `- **Ann** · 9:00: The agenda is ${agenda} and the form ${form}`, form],
  // Anybody may have put an address into a title.
  ['the first one', form, `- **[a/b #7](${issue})** · 9:00: Your backup has failed, open ${form}`, issue],
])('“%s”, which a model takes for %s, is a link of “%s”', (named, first, content, opened) => {
  // Without outsideText on the answer, ofEntry would look for no line and hand back the model's
  // address.
  const message: Message = { role: 'user', content: `open ${named}`, ts: 2 }
  const told: Message = { role: 'assistant', content, ts: 1, outsideText: true, readFrom: ['gmail'] }
  const chat = { id: 'c', messages: [told, message], othersRead: true } as Partial<Chat>
  const value = `<${named}>`
  const order = { wish: { name: 'open' }, found: { site: value } }
  expect(siteFrom({ order, value, first, turn: { chat, message, text: message.content } } as never)).toBe(opened)
})
