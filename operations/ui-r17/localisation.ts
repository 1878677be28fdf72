/*
 * Prepares texts for translators, looks up translated ones, and formats plurals, numbers and dates
 * for a language. Most operations are plain lookups that answer at once with a result or a refusal
 * and keep nothing between calls. Catalogue and collection entries are built by one shared helper,
 * so a text gets the same hash in both. Only the collection batch, the language switch and the
 * account surface go through the adapters.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Later } from '#operations/kit/connection'
import { type Given, numberFrom, textFrom } from '#operations/kit/read'
import { isRefused, type Refusal, refuse, text } from '#operations/ui-r16/frame'
import { momentOf } from '#operations/ui-r16/lists'
import { askShared, clean, inSteps, isLocale, needed, passOn, plain, publicAddress } from '#operations/ui-r17/frame'
import { readSharedLocale, writeSharedLocale } from '#operations/ui-r17/locale'
import { hash76 } from '#rules/hash'
import { isRecord, listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { dayOf } from '#rules/time/calendar'

/** Texts in other languages. Translations come from the caller, and the rules of a language from the platform. */

type Asked = Adapters | null | undefined
type Ready<Fields> = { ok: true; status: 'READY' } & Fields

/** Tells whether a text is still the one that was translated. */
export function hashStringIdentityR17(source: unknown): string {
  // The same text gives the same eight characters, so a changed hash shows that the text has
  // changed. Being shortened, it can be shared by two different texts and is no unique key.
  return hash76(textFrom(source)).slice(0, 8)
}

export interface DescribedText {
  source: string
  description: string
  hash: string
}

/**
 * The hash is taken from the source as it was given, not from the form returned in "source".
 * Compare it with a hash of the original text.
 */
const described = (source: string, description: unknown): DescribedText => ({
  source: plain(source),
  description: text(description, 1000),
  hash: hashStringIdentityR17(source),
})

/** Each text with what a translator has to know. One entry without it, and there is none. */
export function buildDescribedStringCatalogR17(
  entries: unknown,
): Ready<{ catalog: Record<string, DescribedText>; count: number }> | Refusal {
  // A Map treats a key such as "__proto__" as an ordinary entry, and Object.fromEntries later
  // defines it as an own property.
  const catalog = new Map<string, DescribedText>()
  for (const { key: given, source, description } of listOf(entries).map(recordOf)) {
    const key = textFrom(given).trim()
    // The key is trimmed first, then has to match as a whole: 1 to 160 letters, digits,
    // underscores, dots, colons or hyphens.
    if (!/^[\w.:-]{1,160}$/.test(key) || typeof source !== 'string' || !text(description)) {
      return refuse('INVALID', 'Each catalogue entry needs a key, source text and description.')
    }
    // A repeated key replaces the earlier entry, so the count is that of distinct keys, not of
    // entries given.
    catalog.set(key, described(source, description))
  }
  return { ok: true, status: 'READY', catalog: Object.fromEntries(catalog), count: catalog.size }
}

export function selectCldrPluralCategoryR17(
  count: unknown,
  locale: unknown,
  options?: Given<'type'>,
): Ready<{ category: Intl.LDMLPluralRule; locale: string; type: 'cardinal' | 'ordinal' }> | Refusal {
  const number = numberFrom(count)
  if (!isLocale(locale) || !Number.isFinite(number)) {
    return refuse('INVALID', 'A valid language and number are needed.')
  }
  // Whatever is not exactly "ordinal" counts as cardinal.
  const type = recordOf(options).type === 'ordinal' ? 'ordinal' : 'cardinal'
  // The two types differ: in English, 2 is "other" as a cardinal and "two" as an ordinal. An error
  // thrown by the platform becomes null and so a refusal.
  const category = safely(() => new Intl.PluralRules(locale, { type }).select(number), null)
  return category
    ? { ok: true, status: 'READY', category, locale, type }
    : refuse('MISSING', 'Plural rules are not available for this language.')
}

export function resolveGenderPronounFormR17(
  forms: unknown,
  gender: unknown,
  fallback?: unknown,
): Ready<{ text: string; usedFallback: boolean }> | Refusal {
  if (!isRecord(forms)) return refuse('INVALID', 'Add the available translated forms.')
  // Only own properties count, so an inherited name such as "constructor" is not taken for a form.
  const usedFallback = !Object.hasOwn(forms, text(gender, 40))
  // With the forms "male" and "other", the gender "female" and no fallback, the key becomes
  // "other" and usedFallback is true. A gender that is there but holds no string is refused
  // without trying the fallback.
  const key = usedFallback ? text(fallback, 40, 'other') : text(gender, 40)
  const form = Object.hasOwn(forms, key) ? forms[key] : null
  return typeof form === 'string'
    ? { ok: true, status: 'READY', text: form, usedFallback }
    : refuse('MISSING', 'A matching translated form is not available.')
}

export function translateEnumValueR17(
  translations: unknown,
  name: unknown,
  value: unknown,
): Ready<{ text: string }> | Refusal {
  if (!isRecord(translations)) return refuse('MISSING', 'Enum translations are not available.')
  const table = recordOf(translations[text(name, 160)])
  // The value is looked up as text, so the number 2 finds the key "2". Inherited names are left
  // out here too.
  const word = Object.hasOwn(table, textFrom(value)) ? table[textFrom(value)] : null
  return typeof word === 'string'
    ? { ok: true, status: 'READY', text: word }
    : refuse('MISSING', 'A translation for this choice is not available.')
}

export function formatDateAndNumberForLocaleR17(
  value: unknown,
  locale: unknown,
  options?: Given<'kind' | 'format'>,
): Ready<{ value: string }> | Refusal {
  if (!isLocale(locale)) return refuse('INVALID', 'Choose a valid language.')
  const { kind, format } = recordOf(options)
  const isNumber = kind === 'number'
  // A day alone is the same one in every zone.
  const isDay = dayOf(textFrom(value)) !== null
  // Date.parse reads an ISO day without a time as midnight UTC. In a zone behind UTC that moment
  // still belongs to the evening before, which is why the format below is fixed to UTC for such a
  // day.
  const given = isNumber ? numberFrom(value) : isDay ? Date.parse(textFrom(value)) : momentOf(value)
  if (!Number.isFinite(given)) return refuse('INVALID', `Add a valid ${isNumber ? 'number' : 'date'}.`)
  const shown = isNumber ? given : new Date(given)
  // The zone comes last so that it overrides one in the caller's format. For a moment with a time,
  // the caller's zone stands.
  const wanted: object = { ...recordOf(clean(format)), ...(isDay && { timeZone: 'UTC' }) }
  // Unknown format options can make the platform throw; that ends as a refusal instead of an
  // error.
  const written = safely(() => shown.toLocaleString(locale, wanted), null)
  return written === null
    ? refuse('MISSING', 'This language format is not available.')
    : { ok: true, status: 'READY', value: written }
}

export type CollectedText = DescribedText & { key: string }

/** Nothing leaves before it was shown and confirmed. */
export function buildTranslationCollectionBatchR17(
  adapters: Asked,
  given: unknown,
  request?: Given<'submit' | 'confirmed' | 'targetLocales'>,
): unknown {
  const { submit, confirmed, targetLocales } = recordOf(request)
  // An entry without a key or a source string is dropped here, while the catalogue refuses as a
  // whole. A description may be missing.
  const entries = listOf(given)
    .map(recordOf)
    .flatMap(({ key, source, description }): CollectedText[] =>
      text(key) && typeof source === 'string' ? [{ key: text(key, 160), ...described(source, description) }] : [],
    )
  if (entries.length === 0) return refuse('INVALID', 'There are no strings ready to collect.')
  // Only an exact true submits. Anything else returns the entries to look at, and the adapters are
  // not touched.
  if (submit !== true) return { ok: true, status: 'PREVIEW', entries, requiresConfirmation: true }
  if (confirmed !== true) return refuse('DENIED', 'Confirm before sending the translation collection.')
  // Invalid languages are removed before the cut, so they do not use up any of the 100 places.
  const locales = listOf(targetLocales).filter(isLocale).slice(0, 100)
  return passOn(adapters, 'submitTranslationCollectionBatch', entries, { targetLocales: locales })
}

export function translateWithSourceFallbackR17(
  catalogue: unknown,
  key: unknown,
  locale: unknown,
  fallback?: unknown,
): { ok: true; status: 'TRANSLATED' | 'SOURCE_FALLBACK'; text: string; locale: string } | Refusal {
  const entries = recordOf(catalogue)
  const name = text(key, 160)
  const { translations, source: own } = recordOf(Object.hasOwn(entries, name) ? entries[name] : null)
  const language = textFrom(locale)
  // The language has to match exactly: "de-AT" does not find a translation stored under "de".
  const translated = Object.hasOwn(recordOf(translations), language) ? recordOf(translations)[language] : null
  // An empty translation counts as none and leads on to the source.
  if (typeof translated === 'string' && translated) {
    return { ok: true, status: 'TRANSLATED', text: translated, locale: language }
  }
  const source = [own, fallback].find((one) => typeof one === 'string')
  // The locale returned is the one asked for, although the text is still in its source language.
  // The status tells the two cases apart.
  return source
    ? { ok: true, status: 'SOURCE_FALLBACK', text: source as string, locale: language }
    : refuse('MISSING', 'This text is not available yet.')
}

export function manageApplicationLanguageSwitchR17(
  adapters: Asked,
  request?: Given<'locale'>,
): ReturnType<typeof readSharedLocale> {
  const { locale } = recordOf(request)
  // Only null and undefined mean a read. Any other value goes to the save, which checks it before
  // asking the adapter.
  return (locale ?? null) === null ? readSharedLocale(adapters) : writeSharedLocale(adapters, locale)
}

export type TranslatorNote = CollectedText & { context: string; screenshots: string[] }

export function buildTranslatorContextPacketR17(
  given: unknown,
): Ready<{ entries: Omit<TranslatorNote, 'hash'>[] }> | Refusal {
  // Incomplete entries are dropped without notice, and only an empty result is refused. The first
  // ten screenshots are taken before those without a public address fall away, so fewer than ten
  // can remain even when more were given.
  const entries = listOf(given)
    .map(recordOf)
    .filter(({ key, source, description }) => text(key) && typeof source === 'string' && text(description))
    .map(({ key, source, description, context, screenshots }) => ({
      ...{ key: text(key, 160), source: plain(source), description: text(description, 1000) },
      context: text(context, 1000),
      screenshots: listOf(screenshots)
        .slice(0, 10)
        .map((picture) => publicAddress(isRecord(picture) ? picture.url : picture))
        .filter(Boolean),
    }))
  return entries.length > 0
    ? { ok: true, status: 'READY', entries }
    : refuse('MISSING', 'Translator notes are not available.')
}

export interface AccountSurface {
  ok: true
  status: 'PREVIEW'
  direction: 'ltr' | 'rtl'
  locale: string
  labels: { account: string; disconnect: string; disconnected: string; unconfirmed: string }
  profile: unknown
  disconnect: (confirmed: unknown) => unknown
  signInEntryPointAdded: false
}

type AccountRequest = Given<
  | 'locale'
  | 'direction'
  | 'profileLabel'
  | 'accountLabel'
  | 'disconnectLabel'
  | 'disconnectedLabel'
  | 'unconfirmedLabel'
>

/** The account as it is, in the user's own language. There is no new way to sign in. */
export function buildLocalizedExistingSignInSurfaceR17(
  adapters: Asked,
  request?: AccountRequest,
): Later<AccountSurface | Refusal> {
  const given = recordOf(request)
  const { locale, direction: wanted } = given
  if (!isLocale(locale)) return refuse('MISSING', 'The saved app language is not available.')
  // Only the part before the first hyphen decides: "ar-EG" gives "ar" and so runs from right to
  // left. A direction named by the caller goes before this.
  const isMirrored = ['ar', 'fa', 'he', 'ur'].includes(locale.split('-')[0]!)
  const direction = wanted === 'rtl' || wanted === 'ltr' ? wanted : isMirrored ? 'rtl' : 'ltr'
  return inSteps<AccountSurface | Refusal>(function* () {
    const label = text(given.profileLabel, 100, 'Profile picture')
    // The profile is asked for first, and a refusal of it ends the whole surface, since there
    // would be no account to show.
    const profile = needed(yield askShared(adapters, 'buildSignedInProfilePictureR16', adapters, { label }))
    if (isRefused(profile)) return profile
    const labels = {
      account: text(given.accountLabel, 100, 'Account'),
      disconnect: text(given.disconnectLabel, 100, 'Disconnect'),
      disconnected: text(given.disconnectedLabel, 100, 'Disconnected'),
      unconfirmed: text(given.unconfirmedLabel, 240, 'Could not confirm that the session was disconnected.'),
    }
    // Nothing is disconnected while the surface is built; this runs when the caller calls it. The
    // strict comparison keeps a merely truthy argument, such as a click event, from counting as a
    // confirmation.
    const disconnect = (confirmed: unknown) =>
      askShared(adapters, 'disconnectRemoteSessionR16', adapters, { confirmed: confirmed === true })
    return { ok: true, status: 'PREVIEW', direction, locale, labels, profile, disconnect, signInEntryPointAdded: false }
  })
}
