/*
 * Gathers the provider calls into one object whose functions already hold the services, so callers
 * pass just the remaining arguments. The work itself is done in the imported modules.
 */
import { askOpenAI } from '#models/routes/completions'
import { deepseekFetch, deepseekSearch, listModels, refreshListModels } from '#models/routes/listing'
import { askAnthropic, askDeepSeek, type DeepSeekOptions } from '#models/routes/messages'
import type { RouteServices } from '#models/routes/services'
import { uploadImageToDeepSeek20 } from '#models/routes/uploads'
import type { HistoryMessage } from '#rules/wire/messages-history'

type Call<Given extends unknown[], Answer> = (services: RouteServices, ...given: Given) => Answer

/** Everything that the providers are asked for, once for the page and once for each caller with services of its own. */
export function routeCalls(services: RouteServices) {
  // Fixes the first argument and keeps the types of the rest: askOpenAI(services, route, messages)
  // is called as providerOpenAIChat(route, messages).
  const bound =
    <Given extends unknown[], Answer>(call: Call<Given, Answer>) =>
    (...given: Given): Answer =>
      call(services, ...given)
  const providerDeepSeek = bound(askDeepSeek)
  return {
    providerDeepSeek,
    // The listener is spread in after the options, so it replaces an onText given there, even when
    // it is undefined.
    providerDeepSeekStream: (
      messages: readonly HistoryMessage[],
      onText: DeepSeekOptions['onText'],
      options?: DeepSeekOptions,
      signal?: AbortSignal | null,
    ) => providerDeepSeek(messages, { ...options, onText }, signal),
    providerOpenAIChat: bound(askOpenAI),
    providerAnthropicChat: bound(askAnthropic),
    listModels: bound(listModels),
    refreshListModels: bound(refreshListModels),
    deepseekSearch: bound(deepseekSearch),
    deepseekFetch: bound(deepseekFetch),
    uploadImageToDeepSeek20: bound(uploadImageToDeepSeek20),
  }
}

export type RouteCalls = ReturnType<typeof routeCalls>
