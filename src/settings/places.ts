import { allSettings, isScreen, linkNameOf, type Setting, screensElsewhere, settingNamed } from '#kit/settings-table'

/** Among so many one finds one's own. */
const most = 3

/** "Settings", and not one of its screens. */
export const isSettings = (sought: string): boolean => wordsIn(sought).length === 0

/** Not every browser offers it to the app: then its own menu has it. */
export const isInstalling = (sought: string): boolean => /install|home ?screen/i.test(sought)

/** What Settings have for that, the likeliest alone. A model says in English what is sought. */
export function placesFor(sought: string): Setting[] {
  const words = wordsIn(sought)
  const rows = [...allSettings(), ...screensElsewhere()].filter(({ id }) => id !== 'settings-general')
  if (isInstalling(sought)) return rows.filter(({ id }) => id === 'installRow93')
  const called = rows.filter(({ title }) => title.toLowerCase() === sought.trim().toLowerCase())
  const weighed = rows.map((row) => {
    const there = wordsIn([row.title, row.about, row.words].join(' '))
    return { row, weight: words.filter((word) => there.some((one) => isSame(one, word))).length }
  })
  const best = Math.max(1, ...weighed.map(({ weight }) => weight))
  const found = weighed.flatMap(({ row, weight }) => (weight === best ? row : []))
  return (called.length > 0 ? called : found).slice(0, most)
}

const idle = /^(?:the|and|for|app|this|with|from|how|what|your|vexora|settings?|preferences|open|where)$/

function wordsIn(text: string): string[] {
  return (text.toLowerCase().match(/\p{L}{3,}/gu) ?? []).filter((word) => !idle.test(word))
}

/** "Approval" is sought where "approve" stands, and "newer" where "new" does. */
const isSame = (one: string, other: string) =>
  one.slice(0, 5) === other.slice(0, 5) || one.startsWith(other) || other.startsWith(one)

/** A link to it, with the screens that lead there. Without a row it leads to Settings. */
export function wayTo(row?: Setting): string {
  const above = (one: Setting | undefined): string[] =>
    one ? [...above(isScreen(one) ? settingNamed(one.under ?? '') : undefined), one.title] : []
  return `[${['Settings', ...above(row)].join(' → ')}](vexora://${row ? linkNameOf(row) : 'settings'})`
}
