import type { Control } from '#rules/pages/costs'
import { escapePattern } from '#rules/phrases'
import { oneLine } from '#rules/text'

/** Where a line names several things to choose from, it says which of them is set: "1 tin 20 € ☑ 12 tins 228 €". A page often shows that by its looks alone. */
export function withSetChoices(
  lines: readonly string[],
  elements: readonly Pick<Control, 'text' | 'value'>[] = [],
  label = '',
): string[] {
  const isChoice = ({ text, value = '' }: (typeof elements)[number]) => text !== '' && /^(?:un)?checked$/.test(value)
  const choices = elements.filter(isChoice)
  // What is pressed now takes the place of what was set.
  if (choices.some(({ text }) => text === label)) return [...lines]
  const names = choices.map(({ text }) => oneLine(text))
  const set = choices.flatMap(({ text, value }) => (value === 'checked' ? [oneLine(text)] : []))
  const placeIn = (line: string, name: string) =>
    new RegExp(`(?<![\\p{L}\\p{N}]|[☑☐○] ?)${escapePattern(name)}(?![\\p{L}\\p{N}])`, 'u').exec(line)?.index ?? -1
  const mark = (line: string, name: string) => {
    const place = placeIn(line, name)
    const isMeant =
      (place === 0 && name.length > 2) || names.some((other) => other !== name && placeIn(line, other) >= 0)
    return place >= 0 && isMeant ? `${line.slice(0, place)}☑ ${line.slice(place)}` : line
  }
  return lines.map((line) => set.reduce(mark, line))
}
