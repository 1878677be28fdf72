/** On a list, each thing has a line of its own that begins with this. */
const mark = '- '

export const isLine = (text: string): boolean => text.startsWith(mark)

export const lineFor = (thing: string): string => mark + thing

export const linesFor = (things: readonly string[]): string => things.map(lineFor).join('\n')

/** "Milk", of the line "- Milk" */
export const thingIn = (line: string): string => (isLine(line) ? line.slice(mark.length) : line)

export const thingsOn = ({ text }: { text: string }): string[] => text.split('\n').map(thingIn)

/** A note with a line for each thing. */
export const isList = ({ text }: { text: string }): boolean => text.split('\n').every(isLine)
