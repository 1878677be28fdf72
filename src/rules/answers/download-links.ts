import { codeAndProse } from '#rules/answers/fences'

/** Addresses inside a model's own sandbox, which never lead anywhere from here. */
const inSandbox = /(!?)\[([^\]\n]*)\]\(\s*(?:sandbox|file|attachment):[^)\n]*\)/gi
const toDownload = /\[([^\]\n]*(?:download|zip)[^\]\n]*)\]\((https?:\/\/[^\s)]+)\)/gi
const bareArchive = /(^|[\s(])(https?:\/\/[^\s)]*?\.zip)(?!\w)[^\s)]*/gi

const removed = '(a download link was removed — project files only ever come from the app’s own download cards)'

/**
 * Models write links to files from habit, also to some that nobody has made. Only the app's own hosts, given as their
 * names, offer downloads.
 */
export function withoutModelDownloads(text: string, ownHosts: readonly string[]): string {
  const isOwn = (address: string) => {
    const host = URL.canParse(address) ? new URL(address).hostname.toLowerCase() : ''
    return ownHosts.some((own) => own && (host === own || host.endsWith(`.${own}`)))
  }
  const clean = (prose: string) =>
    prose
      .replace(inSandbox, (_, picture: string, words: string) =>
        `${picture ? '' : words.trim()} (no such file was made)`.trim(),
      )
      .replace(toDownload, (link, words: string, address: string) => (isOwn(address) ? link : `**${words}**`))
      .replace(bareArchive, (found, before: string, address: string) => (isOwn(address) ? found : before + removed))
  // A command that fetches an archive is the answer itself.
  return codeAndProse(text)
    .map((piece) => (piece.isCode ? piece.text : clean(piece.text)))
    .join('')
}
