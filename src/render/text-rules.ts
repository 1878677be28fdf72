/** A name for an archive that every system takes; empty when nothing usable is left of it. */
export function sanitizeZipName(name?: string | null): string {
  const clean = (name ?? '')
    .trim()
    .replace(/[^\p{L}\p{M}\p{N}_ .-]+/gu, '')
    .replace(/\s+/g, ' ')
    .slice(0, 60)
    .trim()
  return clean && withZip(clean)
}

export function withZip(name: string): string {
  return /\.zip$/i.test(name) ? name : `${name}.zip`
}

const codeStarts: readonly RegExp[] = [
  /^\s+(?:(?:def|class|return|if|for|while|with|except|import|from) |try:|self\.|cls\.)/,
  /^\s*from\s+[\w.]+\s+import\s+[\w.*]/,
  /^\s*import\s+[a-z_]/,
  /^\s*@(?:dataclass|classmethod|staticmethod|property)\b/,
  /^\s*async\s+def\s/,
  /^\s*def\s+\w+\s*\(/,
  /^\s*class\s+\w+\s*[(:]/,
  /^\s*if\s+__name__\s*==/,
  /^\s*(?:"""|''')/,
  /^\s*#\s*\S/,
]

/** Source code begins here for certain: nobody writes to an assistant like this. */
export function isCodeStartLine76(line: string): boolean {
  return codeStarts.some((start) => start.test(line))
}

export function isCodeLine76(line: string): boolean {
  return /^\s|[(){}[\]]|\w\s*=\s*\S/.test(line) || isCodeStartLine76(line)
}

/** The user wants all of it, so no file that the request names narrows it down. */
export function isFullScope96(text: string): boolean {
  return /\b(?:full|complete|entire|whole)\s+(?:project|app|bot|site|website|web app|application|files|structure|thing)\b/i.test(
    text,
  )
}
