/*
 * Readers for what was found at other sites, each built on defaults that describe a failed look:
 * not ok, status 0, no error text.
 */
import { type Reader, shape } from '#core/readers'
import type { AddressChecked, JsonFetched, TextFetched } from '#rules/wire/relay-routes'

/** What our servers have found at another site. */

const nothing = { ok: false, status: 0, ms: 0, error: null }

export const readChecked: Reader<AddressChecked> = shape(() => ({ ...nothing, snippet: '' }))
export const readJsonFetched: Reader<JsonFetched> = shape(() => nothing)
export const readTextFetched: Reader<TextFetched> = shape(() => ({ ...nothing, text: '', title: '' }))
