import { attachmentRoute65, sniffFileKind65 } from '#files/kinds'
import type { Kind } from '#files/readers/by-kind'
import { readAs } from '#files/readers/read-as'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

const withText: readonly Kind[] = ['pdf', 'docx', 'pptx', 'xlsx', 'csv', 'text']

/** What a file says that a service has sent. Empty where it's something else, or has no text in it. */
export async function textOfFile(result: unknown, signal: AbortSignal): Promise<string> {
  const { base64, mime, name } = recordOf(result)
  if (typeof base64 !== 'string') return ''
  try {
    const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))
    const file = new File([bytes], textOf(name) || 'file', { type: textOf(mime) })
    const kind = await attachmentRoute65(file, await sniffFileKind65(file))
    if (!withText.includes(kind)) return ''
    return (await readAs(kind, { file, name: file.name, signal, tell() {} })).text ?? ''
  } catch {
    // A damaged file still goes to the user.
    return ''
  }
}
