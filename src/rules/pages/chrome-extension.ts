/** Chrome names an extension by 32 letters from a to p. Empty for anything else. */
export function extensionId(typed: string): string {
  const id = typed.trim().toLowerCase()
  return /^[a-p]{32}$/.test(id) ? id : ''
}
