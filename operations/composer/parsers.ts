/*
 * Finds structured facts in composer text, some by itself and some through adapters. Times,
 * amounts and locale dimensions are only checked and tidied here, then go through `call` to the
 * adapter that can read them. Entities, grains, dimension filters and confidence are settled on
 * the spot and need no adapter. The entity search walks the text from sign to sign and remembers
 * where the last find ended, so that finds keep their order and do not overlap.
 */
import {
  call,
  check,
  clean,
  cloneList,
  invalid,
  longestText,
  type Operation,
  type Result,
  ready,
} from '#operations/composer/frame'
import { numberFrom, textFrom } from '#operations/kit/read'
import { eachOf } from '#operations/kit/row'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

const localeFrom = (value: unknown): string => clean(value || 'en-GB', 32)

/** What a time or an amount is in words, only its parser knows. */
const parse =
  (name: string): Operation =>
  async (given, adapters) => {
    // Null and undefined pass as empty input and are turned down below for want of text; an array
    // or a plain string stops here.
    if (!isPlainRecord(given ?? {})) return invalid('A plain parsing input object is required.')
    const input = recordOf(given)
    const text = clean(input.text, longestText)
    if (!text) return invalid('Text is required.')
    // The cleaned text and locale come after the spread so that they replace the raw ones; the
    // other input fields travel along.
    const payload = { ...input, text, locale: localeFrom(input.locale) }
    // The adapter goes by the operation's name without its ending: `parseMoneyExpressionR10` asks
    // for `parseMoneyExpression`.
    return call(adapters, name.replace(/R10$/, ''), payload, check('the acceptance schema of the parser'))
  }

export interface Entity {
  type: 'email' | 'url' | 'phone'
  value: string
  start: number
  end: number
}

/** What can stand before an "@", and what a link or a number goes on with. Each is looked at once. */
const local = /[\w.%+-]+$/
/**
 * A match only marks a place where something may begin, or the "@" in the middle of an address.
 * The sticky patterns below then decide what really stands there.
 */
const signs = /@|\bhttps?:\/\/|\bwww\.|\+?\d/gi
const domain = /@[A-Za-z\d.-]+\.[A-Za-z]{2,}\b/y
const link = /(?:https?:\/\/|www\.)[^\s<>"']{3,2048}/iy
const phone = /\+?\d[\d ()-]{6,}/y

/**
 * The pattern must be sticky, so that it matches exactly at `place` or not at all. Setting
 * `lastIndex` each time also wipes out what an earlier match left in the shared pattern.
 */
const matchAt = (pattern: RegExp, text: string, place: number): string => {
  pattern.lastIndex = place
  return pattern.exec(text)?.[0] ?? ''
}

function startsAddress(text: string, place: number): boolean {
  const [name] = /^[\w.%+-]+(?=@)/.exec(text.slice(place, place + 256)) ?? []
  return name !== undefined && matchAt(domain, text, place + name.length) !== ''
}

/** Addresses, links and numbers in the order of the text; none lies in another. */
export function entitiesIn(text: string, most = 100): Entity[] {
  const found: Entity[] = []
  let from = 0
  // `end` counts the full match even where `value` is cut to 2048 characters, and `from` moves
  // there so that later signs inside the find are skipped.
  const add = (type: Entity['type'], start: number, value: string) => {
    found.push({ type, value: value.slice(0, 2048), start, end: start + value.length })
    from = start + value.length
  }
  for (const { 0: sign, index } of text.matchAll(signs)) {
    if (found.length >= most) break
    // An address is found at its "@".
    if (index < from || (sign !== '@' && startsAddress(text, index))) continue
    if (sign === '@') {
      // Read outwards, and no further than to what was found before.
      const [name = ''] = local.exec(text.slice(Math.max(from, index - 256), index)) ?? []
      const own = name.replace(/^\W+/, '')
      const rest = matchAt(domain, text, index)
      if (own && rest) add('email', index - own.length, own + rest)
    } else if (/^[hw]/i.test(sign)) {
      const value = matchAt(link, text, index)
      if (value) add('url', index, value)
    } else {
      const value = matchAt(phone, text, index).replace(/\D+$/, '')
      // Spaces, brackets and hyphens count towards the eight, a leading plus does not. "123 4567"
      // is therefore kept and "1234567" left out.
      if (value.replace(/^\+/, '').length >= 8) add('phone', index, value)
    }
  }
  return found
}

/**
 * The positions in the answer count in the cleaned text, which can differ from the text that was
 * given.
 */
export function extractContactAndUrlEntitiesR10(given?: unknown): Result {
  const text = clean(recordOf(given).text, longestText)
  return text
    ? ready('entities-extracted', { entities: entitiesIn(text), deterministic: true })
    : invalid('Text is required.')
}

const grains = ['year', 'quarter', 'month', 'week', 'day', 'hour', 'minute', 'second', 'duration', 'unknown']

export function annotateParsedTimeGrainR10(given?: unknown): Result {
  // The grain is compared in lower case, so "Day" is accepted and told as "day", while `parsed`
  // keeps its own spelling.
  const { parsed } = recordOf(given)
  const grain = clean(recordOf(parsed).grain, 20).toLowerCase()
  return isPlainRecord(parsed) && grains.includes(grain)
    ? ready('grain-annotated', { parsed, grain, grainExplicit: true })
    : invalid('A parsed time and supported grain are required.')
}

export function filterParsedDimensionsR10(given?: unknown): Result {
  const { dimensions, dims } = recordOf(given)
  const asked = listOf(dims)
    .map((kind) => clean(kind, 80))
    .filter(Boolean)
  if (asked.length === 0) return invalid('At least one requested dimension is required.')
  const isAsked = (one: unknown) => {
    const { dimension, type } = recordOf(one)
    // `dimension` goes before `type`; the latter counts only where the former gives no text. Upper
    // and lower case must agree.
    return asked.includes(textFrom(dimension) || textFrom(type))
  }
  return ready('dimensions-filtered', { dimensions: listOf(dimensions).slice(0, 100).filter(isAsked) })
}

/** Below this, the user is asked what was meant. */
const sure = 0.75

export function surfaceParserConfidenceAmbiguityR10(given?: unknown): Result {
  const input = recordOf(given)
  const confidence = numberFrom(input.confidence)
  // Put as a negated range so that NaN, which fails every comparison, is turned down too.
  if (!(confidence >= 0 && confidence <= 1)) return invalid('Confidence must be between zero and one.')
  // Exactly 0.75 still counts as confident and 0.74 does not. An explicit `ambiguous: true`
  // outweighs even a confidence of 1.
  const ambiguous = input.ambiguous === true || confidence < sure
  return ready(ambiguous ? 'clarification-required' : 'confident', {
    confidence,
    ambiguous,
    requiresClarification: ambiguous,
    alternatives: cloneList(input.alternatives, 10),
  })
}

const buildLocaleParsingDimensionsR10: Operation = async (given, adapters) => {
  const { locale: told, dimensions } = recordOf(given)
  const locale = localeFrom(told)
  // "en-GB" and "zh-Hant-TW" pass, "en_GB" does not. The other parsers send their locale on
  // without this test.
  if (!/^[A-Za-z]{2,3}(?:-[A-Za-z\d]{2,8})*$/.test(locale)) return invalid('A valid locale tag is required.')
  const payload = { locale, requestedDimensions: listOf(dimensions).slice(0, 50) }
  return call(adapters, 'buildLocaleParsingDimensions', payload, check('the dimension schema'))
}

const requestWorkerParseEndpointR10: Operation = async (given, adapters) => {
  const { text, locale, dims } = recordOf(given)
  // Unlike in `parse`, empty text is not refused here but goes on to the adapter.
  const asked = { text: clean(text, longestText), locale: localeFrom(locale), dims: listOf(dims).slice(0, 50) }
  const marker = 'NEEDS-BUILDER-REBASE — no verified parse route exists on the relay'
  return call(adapters, 'requestWorkerParseEndpoint', { ...asked, route: '/parse', routeVerified: false }, marker)
}

export const parsers = {
  ...eachOf(
    [
      'parseLocalReminderTimeR10',
      'parseDurationExpressionR10',
      'parseRecurringExpressionR10',
      'parseNumberExpressionR10',
      'parseOrdinalExpressionR10',
      'parseMoneyExpressionR10',
      'parseMeasurementExpressionR10',
      'resolveTimeWithTimezoneR10',
    ],
    parse,
  ),
  annotateParsedTimeGrainR10,
  extractContactAndUrlEntitiesR10,
  filterParsedDimensionsR10,
  surfaceParserConfidenceAmbiguityR10,
  buildLocaleParsingDimensionsR10,
  requestWorkerParseEndpointR10,
}
