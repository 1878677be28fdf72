import { textOf } from '#rules/text'

// Which files count as text differs on purpose from place to place, so each list has a name of its own.

const shownAsText =
  /\.(?:txt|md|json|csv|js|ts|jsx|tsx|html|css|xml|py|sh|log|yml|yaml|php|java|c|cpp|h|go|rs|rb|sql)$/i

/** The preview shows the file as text. */
export function isTextFileName(name: string): boolean {
  return shownAsText.test(name)
}

const codeAndNotes =
  'txt|md|json|csv|js|ts|jsx|tsx|py|html|css|xml|log|yml|yaml|toml|ini|cfg|sh|c|cpp|java|go|rs|php|rb|sql|cs|kt|swift|lua|ps1|bash|r|m|h|hpp'

/** An attached file whose name holds one of these as a part of its own is taken for text, so "app.py2" too. */
export const VX_TEXT_EXT20: RegExp = new RegExp(`(?:^|[.\\s_-])(?:${codeAndNotes})\\d*(?:$|[\\s._-])`, 'i')

/** The edit box takes a file for text only by its real ending. Of mails and of rich text the words are read. */
export const textEnding: RegExp = new RegExp(`\\.(?:${codeAndNotes}|eml|rtf)$`, 'i')

/** Never text, whatever they hold. */
export const VX_BINARY_EXT20: RegExp =
  /\.(?:png|jpe?g|gif|webp|bmp|ico|hei[cf]|avif|pdf|zip|rar|7z|gz|tar|bz2|xz|mp3|wav|ogg|m4a|aac|flac|mp4|m4v|mov|avi|mkv|webm|exe|dll|so|bin|apk|dex|class|woff2?|ttf|otf)$/i

/** Which members of an archive are read. */
export const ZIP_TEXT_EXT: RegExp =
  /\.(?:txt|md|json|js|ts|jsx|tsx|py|html|css|xml|csv|log|yml|yaml|toml|ini|cfg|sh|c|cpp|java|go|rs|php|rb|sql)$|(?:^|\/)(?:makefile|dockerfile|procfile|readme|licen[cs]e)$/i

/** What it holds is no text, whatever it is called. */
export function oc2IsBinary130(text: string): boolean {
  const start = textOf(text).slice(0, 8192)
  const controls = start.match(/[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g)?.length ?? 0
  return start.includes('\0') || controls > start.length * 0.3
}
