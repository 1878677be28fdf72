/** The extension that has all that the app asks of it. It is raised together with that of its manifest. */
export const neededExtension = '1.15'

/** Of two versions such as "1.10". */
export function isOlder(version: string, needed: string = neededExtension): boolean {
  const [own, other] = [version, needed].map((one) => one.split('.').map(Number))
  const place = other!.findIndex((number, at) => number !== (own![at] ?? 0))
  return place >= 0 && !((own![place] ?? 0) > other![place]!)
}

/** Chrome names an extension by 32 letters from a to p. Empty for anything else. */
export function extensionId(typed: string): string {
  const id = typed.trim().toLowerCase()
  return /^[a-p]{32}$/.test(id) ? id : ''
}
