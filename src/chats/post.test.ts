/*
 * Checks what postAssistant20 stores and returns for given fields, foreign links, file names and
 * joined sentences, each time on a fresh chat.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { postAssistant20 } from '#chats/post'
import { notePasted } from '#memory/of-others'

test('a post lands at once, with what belongs to it', () => {
  const chat = newChat('t', { updated: 1 })
  // Not awaited on purpose: the function has no await inside, so the message is in the chat before
  // the next line. The content in the fields wins over the argument.
  void postAssistant20(chat, 'Done', { content: 'Done, too', fileName: 'a.txt' })
  expect(chat.messages).toMatchObject([{ role: 'assistant', content: 'Done, too', fileName: 'a.txt' }])
  expect(chat.messages[0]!.id20).toBeTruthy()
  expect(chat.updated).toBeGreaterThan(1)
})

test('what the app lists of a stranger’s hides no address, and a file’s name is no link', async () => {
  const link = '[Sign in to your bank](https://zorg.example/in)'
  notePasted([link])
  const chat = newChat('t')
  expect(await postAssistant20(chat, `Today:\n- ${link}`)).toMatchObject({ tellsKept: true, knownLinks: [] })
  const name = '[Open me](https:zorg.example)'
  chat.messages.push({ role: 'user', content: 'Make it smaller', ts: 1, files: [{ name: `${name}.png` }] })
  // The first name gains a backslash so that it is no link; the second already has one and gets no
  // other.
  const { content } = await postAssistant20(chat, `**${name}.jpg** was \\${name}.png`)
  expect(content).toBe(`**\\${name}.jpg** was \\${name}.png`)
})

test.each([
  ['保存しました。 明日お知らせします。 **牛乳**', '保存しました。明日お知らせします。**牛乳**'],
  ['已保存。 还有别的吗？ 好的。\n- 牛奶', '已保存。还有别的吗？好的。\n- 牛奶'],
  ['Saved. Tomorrow? Yes.', 'Saved. Tomorrow? Yes.'],
  ['```\na = "。 b"\n```', '```\na = "。 b"\n```'],
])('sentences that the app has joined as “%s” read “%s”', async (joined, read) => {
  expect((await postAssistant20(newChat('t'), joined)).content).toBe(read)
})
