import type { VitalDatum } from '#tools/guard/vital-data'

/** What stands somewhere now in the place of what did, or had to: kind by kind, each as it is shown to the user. */
export function exchangedIn(
  here: readonly VitalDatum[],
  missing: readonly VitalDatum[],
): { here: string; missing: string }[] {
  return exchangeable.flatMap((kind) => {
    const [now, before] = [here, missing].map((data) => listed(data.filter((one) => one.kind === kind)))
    return now && before ? { here: now, missing: before } : []
  })
}
const exchangeable: readonly VitalDatum['kind'][] = ['account', 'phone', 'mail', 'site']

const mostShown = 3
const listed = (data: readonly VitalDatum[]): string =>
  [...new Set(data.map(({ shown }) => shown))].slice(0, mostShown).join(', ')

export const isSameDatum =
  (one: VitalDatum) =>
  (other: VitalDatum): boolean =>
    one.plain === other.plain
