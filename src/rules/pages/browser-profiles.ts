/** Each profile of the browser has sign-ins of its own. One is always there, and the first of the list. */
export const SHARED = 'shared'

export type ProfileChange =
  | { ok: true; list: string[] }
  | { ok: false; list: string[]; reason: 'bad-name' | 'exists' | 'shared-fixed' | 'not-found' }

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

export function profileList107(stored: unknown): string[] {
  const names = Array.isArray(stored) ? stored.filter((name) => typeof name === 'string' && name) : []
  return [...new Set([SHARED, ...names.map(normaliseProfile107)])]
}

export function profileLabel107(profile: string): string {
  if (isNobody(profile)) return 'None'
  return profile && profile !== SHARED ? profile : 'Shared'
}

const nobody = ':nobody'

/**
 * A page without anybody's sign-ins, which leaves nothing behind. It lies in the browser of that profile, so that no second one has to start. No
 * name that users can give ends so.
 */
export const asNobody = (profile: string): Nobodys => `${ownProfile(profile)}${nobody}`
export type Nobodys = `${string}${typeof nobody}`
export const isNobody = (profile = ''): boolean => profile.endsWith(nobody)
/** Whose page it would be, were somebody signed in there. */
export const ownProfile = (profile: string): string => profile.replace(nobody, '')

export function addProfile107(stored: unknown, name: string): ProfileChange {
  const list = profileList107(stored)
  if (!validProfileName107(name)) return { ok: false, list, reason: 'bad-name' }
  const fresh = normaliseProfile107(name)
  if (list.includes(fresh)) return { ok: false, list, reason: 'exists' }
  return { ok: true, list: [...list, fresh] }
}

export function renameProfile107(stored: unknown, from: string, to: string): ProfileChange {
  const list = profileList107(stored)
  const [old, fresh] = [normaliseProfile107(from), normaliseProfile107(to)]
  if (old === SHARED) return { ok: false, list, reason: 'shared-fixed' }
  if (!list.includes(old)) return { ok: false, list, reason: 'not-found' }
  if (!validProfileName107(to)) return { ok: false, list, reason: 'bad-name' }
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

const name = '["“„«]?([a-z\\d_-]{1,32}?)["”“»]?'
const ways = [
  `(?:with|using|use|in|under|from) (?:my |the |our )?${name} (browser[ -]?)?profile(?![a-z])`,
  `(?:with|using|use|in|under|from) (?:my |the |our )?(browser[ -]?)?profile (?:called |named )?${name}(?![\\w-])`,
  `(?:mit|in|im|unter|nimm|über) (?:meinem |mein |dem |das |unserem )?(browser-?)?profil ${name}(?![\\w-])`,
  `(?:mit|in|im|unter|nimm|über) (?:meinem |mein |dem |das |unserem )?${name}s?[ -]?profil(?![a-zäöü])`,
  `(?:con|en|usando|usa|avec|dans) (?:mi |el |mon |le )?(?:perfil|profil) (?:de |del )?${name}(?![\\w-])`,
  `(?:用|使用|以)(?:我的)?\\s*${name}\\s*(?:的)?(浏览器)?(?:配置文件|配置|个人资料|資料)`,
].map((way) => new RegExp(`(?<![a-z])${way}`, 'gi'))
/** "Apply with my LinkedIn profile" is about a page, not about whose sign-ins are used. */
const elsewhere =
  /^(?:linkedin|google|facebook|github|xing|instagram|twitter|x|tiktok|microsoft|apple|user|public|company|social|own|new|full|whole|this|that|his|her|their|your|browser|my|mein|mi|mon|and|und|y|et|to|for|on|at|of|auf|bei|picture|page|photo)$/

export interface ProfileSaid {
  name: string
  isKnown: boolean
  /** The message without these words, which say nothing about what is to be done. */
  rest: string
}

/** "With my work profile": the profile that a message names. */
export function profileSaid(text: string, stored: unknown): ProfileSaid | null {
  const list = profileList107(stored)
  const found = ways.flatMap((way) =>
    [...text.matchAll(way)].flatMap(([said, ...parts]) => {
      const spoken = parts.find((part) => part && !/^(?:browser[ -]?|浏览器)$/i.test(part)) ?? ''
      const isOfBrowser = /browser|浏览器/i.test(said)
      return spoken ? { said, spoken: spoken.toLowerCase(), isOfBrowser } : []
    }),
  )
  const rest = (said: string) =>
    text
      .replace(said, ' ')
      .replace(/^[\s,;:]+(?:to |and )?/i, '')
      .replace(/\s+/g, ' ')
      .replace(/\s+([,.!?])/g, '$1')
      .trim()
  const known = found.find(({ spoken }) => list.includes(spoken))
  if (known) return { name: known.spoken, isKnown: true, rest: rest(known.said) }
  // Who has made none means something else by it, unless they say so.
  const other = found.find(({ spoken, isOfBrowser }) => !elsewhere.test(spoken) && (isOfBrowser || list.length > 1))
  return other ? { name: other.spoken, isKnown: false, rest: rest(other.said) } : null
}
