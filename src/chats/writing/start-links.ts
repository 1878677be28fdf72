import { createBeside } from '#chats/chat'
import { importChatUrl129 } from '#chats/sharing/import'
import { shareNote76 } from '#chats/sharing/share-note'
import { writeInComposer } from '#chats/writing/composer'
import { repaint } from '#core/shows'
import { takeParameter } from '#kit/page'
import { RELAY65 } from '#relay/deployment'
import { cut } from '#rules/text'

const longestPrompt = 4000

/** Anybody can make such a link, so the words stand in the composer of a new chat and are never sent by themselves. */
export function checkPromptDeepLink129(): void {
  const prompt = takeParameter('prompt')
  if (prompt === null) return
  createBeside()
  repaint()
  if (!prompt) return
  writeInComposer(cut(prompt, longestPrompt), 'unknown')
}

/** The page for people that a shared chat has leads here. */
export async function checkShareDeepLink159(): Promise<void> {
  const id = takeParameter('share') ?? ''
  if (!/^[a-z\d]{12}$/i.test(id)) return
  const imported = await importChatUrl129(`${RELAY65}/share/${id}`)
  if (!imported.ok) shareNote76(imported.error)
}
