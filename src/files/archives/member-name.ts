/** Download managers take the dot off a name such as ".env" and make up an ending, so such a file gets a name before it. */
export function zipMemberName76(path: string): string {
  return path.replace(/(^|\/)(\.[^./]*)$/, '$1file$2')
}
