/*
 * Reads and saves the app language through two adapter calls and turns each answer into a checked
 * locale or a refusal. Both run as generators, where a yield waits for the adapter's answer.
 */
import type { Later } from '#operations/kit/connection'
import { isConfirmed, isRefused, type Refusal, refuse } from '#operations/ui-r16/frame'
import { ask, inSteps, isLocale } from '#operations/ui-r17/frame'
import { isRecord } from '#rules/record'

/** The language of the whole app. There is one, wherever it is switched. */
export interface SharedLocale {
  ok: true
  /**
   * Set after a save; a read leaves it out.
   */
  status?: 'SAVED'
  locale: string
}

export function readSharedLocale(adapters: unknown): Later<SharedLocale | Refusal> {
  return inSteps<SharedLocale | Refusal>(function* () {
    const told = yield ask(adapters, 'readUiLocaleFromConfig')
    if (isRefused(told)) return told
    // The adapter may answer with a record or with the bare locale.
    const locale = isRecord(told) ? told.locale : told
    return isLocale(locale) ? { ok: true, locale } : refuse('MISSING', 'The app language is not available in Settings.')
  })
}

export function writeSharedLocale(adapters: unknown, locale: unknown): Later<SharedLocale | Refusal> {
  // Checked before the adapter is asked, so an invalid value never reaches the save.
  if (!isLocale(locale)) return refuse('INVALID', 'Choose a valid language.')
  return inSteps<SharedLocale | Refusal>(function* () {
    return isConfirmed(yield ask(adapters, 'writeUiLocaleThroughConfigSave', locale))
      ? { ok: true, status: 'SAVED', locale }
      : refuse('MISSING', 'The app language could not be saved in Settings.')
  })
}
