/** Each profile of the browser has sign-ins of its own. One is always there, and the first of the list. */
export const SHARED = 'shared'

/**
 * A refusal carries the cleaned list as well, so a caller has a list to go on with in both cases.
 * The stored value itself isn't changed by any of the functions below.
 */
export type ProfileChange =
  | { ok: true; list: string[] }
  | { ok: false; list: string[]; reason: 'bad-name' | 'exists' | 'shared-fixed' | 'not-found' }

/**
 * " My Work! " becomes "mywork". A name of which nothing is left, such as "!!!", becomes the
 * shared profile.
 */
export function normaliseProfile107(name: string): string {
  return (
    name
      .trim()
      .toLowerCase()
      .replace(/[^a-z\d_-]/g, '')
      .slice(0, 32) || SHARED
  )
}

export function validProfileName107(name: string): boolean {
  return /^[a-z\d_-]{1,32}$/i.test(name.trim())
}

/**
 * A set keeps the place of the first occurrence, so the shared profile stays in front: ["Work",
 * "work", "shared"] gives ["shared", "work"].
 */
export function profileList107(stored: unknown): string[] {
  const names = Array.isArray(stored) ? stored.filter((name) => typeof name === 'string' && name) : []
  return [...new Set([SHARED, ...names.map(normaliseProfile107)])]
}

export function profileLabel107(profile: string): string {
  return profile && profile !== SHARED ? profile : 'Shared'
}

export function addProfile107(stored: unknown, name: string): ProfileChange {
  const list = profileList107(stored)
  // The name is tested as typed, because normalising would quietly turn "my work" into "mywork"
  // and let it pass.
  if (!validProfileName107(name)) return { ok: false, list, reason: 'bad-name' }
  const fresh = normaliseProfile107(name)
  if (list.includes(fresh)) return { ok: false, list, reason: 'exists' }
  return { ok: true, list: [...list, fresh] }
}

export function renameProfile107(stored: unknown, from: string, to: string): ProfileChange {
  const list = profileList107(stored)
  const [old, fresh] = [normaliseProfile107(from), normaliseProfile107(to)]
  // An empty `from` also ends here, as it normalises to the shared name.
  if (old === SHARED) return { ok: false, list, reason: 'shared-fixed' }
  if (!list.includes(old)) return { ok: false, list, reason: 'not-found' }
  // This has to come before the search for duplicates: "!!!" normalises to the shared name and
  // would be reported as "exists".
  if (!validProfileName107(to)) return { ok: false, list, reason: 'bad-name' }
  // Renaming "work" to "Work" gives the same name again and succeeds with an unchanged list.
  if (fresh !== old && list.includes(fresh)) return { ok: false, list, reason: 'exists' }
  return { ok: true, list: list.map((name) => (name === old ? fresh : name)) }
}

export function removeProfile107(stored: unknown, name: string): ProfileChange {
  const list = profileList107(stored)
  const gone = normaliseProfile107(name)
  if (gone === SHARED) return { ok: false, list, reason: 'shared-fixed' }
  if (!list.includes(gone)) return { ok: false, list, reason: 'not-found' }
  return { ok: true, list: list.filter((other) => other !== gone) }
}
