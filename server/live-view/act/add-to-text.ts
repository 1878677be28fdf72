/**
 * Notes, lists and profiles hold what others have written as well, and a planner sees only some of that. So what is typed there is added below it. Gives
 * what is to be added, and null where nothing stands there but what the assistant has written itself (`own`): it may find better words.
 */
export function addedTo(held: string, text: string, own = ''): string | null {
  if (!bare(held) || bare(held) === bare(own)) return null
  const there = new Set(held.split('\n').map(bare))
  const all = bare(held)
  // Whoever has read what stands there may copy it, as far as they have seen it.
  const isThere = (part: string) => there.has(bare(part)) || (bare(part).length > 20 && all.includes(bare(part)))
  const added = text
    .split('\n')
    .filter((line) => !line.split(' … ').every(isThere))
    .join('\n')
  return added && !held.endsWith('\n') ? `\n${added}` : added
}

/** Lists may have their numbers from the page alone. */
const bare = (text: string) =>
  text
    .replace(/^\s*\d+[.)]\s/gm, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '')
    .toLowerCase()

/** Runs in the page. What is searched for makes room, however many lines its field has. */
export function longTextIn(element: Element): string {
  const field = element as HTMLTextAreaElement
  const isLong = field.localName === 'textarea' || field.isContentEditable
  const isShort = '[name=q],[role=searchbox],[role=combobox],[enterkeyhint=search],[aria-multiline=false]'
  // biome-ignore lint/performance/useDomNodeTextContent: only so its lines are told apart.
  return !isLong || field.matches(isShort) ? '' : (field.value ?? field.innerText.trimEnd())
}
