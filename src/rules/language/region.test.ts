/*
 * Checks that a time zone leads to the right currency, with and without the browser's list of
 * zones.
 */
import { expect, test, vi } from 'vitest'
import { currencyOf, regionOf } from '#rules/language/region'

test.each([
  ['Europe/Berlin', 'EUR'],
  ['Europe/Dublin', 'EUR'],
  ['Europe/Warsaw', 'PLN'],
  ['Asia/Tokyo', 'JPY'],
  ['America/Chicago', 'USD'],
  ['UTC', 'USD'],
])('in %s people pay in %s, also where the browser can’t name the clocks of a country', (zone, currency) => {
  // No country has "UTC", so there the region of "en-US" decides.
  const payWith = () => currencyOf(regionOf(zone, ['en-US']))
  expect(payWith()).toBe(currency)
  vi.spyOn(Intl.Locale.prototype, 'timeZones' as never, 'get').mockReturnValue(undefined as never)
  expect(payWith()).toBe(currency)
})
