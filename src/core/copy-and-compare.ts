/** Addresses of objects that live as long as the page; a stored one would lead nowhere. */
export const pageLife: readonly string[] = ['pdfBlobUrl', 'fileBlobUrl', 'zipBlobUrl', 'localImage40', 'voiceAudio63']

/** What is stored of a value. The copy shares its texts, so it is made fast and takes little room. */
export function copyOf<T>(value: T): T {
  return copied(value) as T
}

function copied(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return Array.from(value, (entry) => (isNothing(entry) ? null : copied(entry)))
  const copy: Record<string, unknown> = {}
  for (const key of Object.keys(value)) {
    const member = (value as Record<string, unknown>)[key]
    if (!isLeftOut(key, member)) copy[key] = copied(member)
  }
  return copy
}

/**
 * Whether a copy still says what the value says now. Texts that both share are told equal without reading them, so this
 * costs far less than writing both out.
 */
export function isSame(copy: unknown, now: unknown): boolean {
  if (Object.is(copy, now)) return true
  if (typeof copy !== 'object' || typeof now !== 'object' || copy === null || now === null) {
    return copy === null && isNothing(now)
  }
  if (Array.isArray(copy) || Array.isArray(now)) {
    if (!Array.isArray(copy) || !Array.isArray(now) || copy.length !== now.length) return false
    return copy.every((entry, place) => isSame(entry, now[place]))
  }
  let left = Object.keys(copy).length
  for (const key of Object.keys(now)) {
    const member = (now as Record<string, unknown>)[key]
    if (Object.hasOwn(copy, key)) {
      if (!isSame((copy as Record<string, unknown>)[key], member)) return false
      left -= 1
    } else if (!isLeftOut(key, member)) return false
  }
  return left === 0
}

function isNothing(value: unknown): boolean {
  return value === undefined || typeof value === 'function' || typeof value === 'symbol'
}

function isLeftOut(key: string, member: unknown): boolean {
  return isNothing(member) || pageLife.includes(key) || key === '__proto__'
}
