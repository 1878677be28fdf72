import type { Page } from 'playwright-core'
import type { Asked, ScriptedModels } from './model-server'
import { savedState } from './saved-state'

export async function ask(page: Page, question: string): Promise<void> {
  await page.locator('#promptInput').fill(question)
  await page.locator('#promptInput').press('Enter')
}

export const newChat = (page: Page): Promise<void> => page.locator('[data-do="new-chat"]:visible').first().click()

export const answer = (page: Page, text: string | RegExp): Promise<void> =>
  page.locator('.message.assistant:not(#typing)', { hasText: text }).waitFor()

/** The page has started and found its server. Before that the line about the connection is hidden too. */
export const isConnected = (page: Page): Promise<void> =>
  page.locator('#vexoNetPill20[data-pill-state20="connected"]').waitFor({ state: 'attached' })

/** The open chat as it is saved: who said what, and the label of each message. */
export async function saved(page: Page, chatId?: string): Promise<string[]> {
  const { chats, currentChatId } = await savedState(page)
  const { messages = [] } = chats[chatId ?? currentChatId ?? ''] ?? {}
  return messages.map(({ role, content, sendState20 }) => [role, content, sendState20].filter(Boolean).join(': '))
}

/** Requests for the answer itself, not for any of the small calls around it. */
export const asksFor =
  (question: string) =>
  ({ question: asked }: Asked): boolean =>
    asked.endsWith(question)

/** A model at home is only asked to sort messages once a long answer has shown that it is quick. */
export async function showsSpeed(page: Page, models: ScriptedModels): Promise<void> {
  models.when(asksFor('Tell me a long story'), `${'A boat sails on. '.repeat(60)}That was all.`)
  await ask(page, 'Tell me a long story')
  await answer(page, 'That was all.')
}
