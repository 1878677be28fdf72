/** Far more than any name has, blanks included. */
const longest = 200
const asked = /change\s+your\s+name\s+to\s+([^\n]+)/i

/** The new name that the user gives the assistant. Null when it can't be one. */
export function parseRename103(given: { name?: string } | null | undefined, message: string): string | null {
  const said = asked.exec(message)?.[1]?.replace(/\s{1,9}please[.,!?\s]{0,9}$/i, '')
  const name = (given?.name || said || '')
    .slice(0, longest)
    .trim()
    .replace(/[.,!?]+$/, '')
    .trim()
  if (!name || /[<>\r\n]/.test(name)) return null
  const line = name.replace(/\s+/g, ' ')
  return line.length <= 40 ? line : null
}
