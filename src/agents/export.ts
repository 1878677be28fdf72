import type { Chat } from '#core/records'
import { wholeChat } from '#core/whole-chats'
import { downloadText } from '#files/downloads'

export { downloadText as downloadText129 }

/** The chat as a text to read and to keep. */
export function chatMarkdown159({ title, messages }: Chat): string {
  const lines = [`# ${title || 'Untitled chat'}`]
  for (const { role, content, files = [], sources = [] } of messages) {
    if (typeof content !== 'string' || !content.trim()) continue
    lines.push('', `## ${role === 'assistant' ? 'Vexora' : 'You'}`, '', content)
    if (files.length > 0) lines.push('', ...files.map(({ name }) => `- File: ${name || 'file'}`))
    if (sources.length > 0) lines.push('', '### Sources', '')
    lines.push(...sources.map((source, place) => `${place + 1}. ${source.title || source.url} — ${source.url}`))
  }
  return `${lines.join('\n')}\n`
}

/** Hands the chat to the user as a Markdown file. False when there is no such chat. */
export async function exportChatMarkdown159(chatId: string): Promise<boolean> {
  const chat = await wholeChat(chatId)
  if (!chat) return false
  const name = (chat.title || 'New Chat')
    .replace(/[\\/:*?"<>|]/g, '-')
    .trim()
    .slice(0, 60)
  downloadText(chatMarkdown159(chat), `vexora-chat-${name || 'chat'}.md`, 'text/markdown')
  return true
}
