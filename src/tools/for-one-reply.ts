const shifts = 'blunter|warmer|more direct|more formal|more casual|funnier|shorter|more detailed|kinder|stricter'
const scopes = 'for this (?:chat|conversation|reply|turn)|this chat|this time|just now|just for this'
const shiftForNow = new RegExp(String.raw`\bbe\s+(${shifts})\b[^.?!]{0,60}?\b(?:${scopes})\b`, 'i')

/** A wish about the manner of one reply, as in "be shorter this time". Without a word on how long it holds, it's none. */
export function turnShift76(text: string): string {
  const shift = shiftForNow.exec(text)?.[1]
  return shift ? `be ${shift.toLowerCase()}` : ''
}
