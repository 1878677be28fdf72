import { guard } from '#core/guard'
import type { Manuscript } from '#documents/pdf/write-pdf'
import { atDesk } from '#files/desk/call'
import { writtenOut } from '#render/written-out'
import { safeFilename } from '#rules/safety/paths'
import { asSeen, cut } from '#rules/text'

export interface MadeFile {
  blob: Blob
  filename: string
}

/**
 * A text as a PDF, under the name with ".pdf" behind it. Null when it can't be made, also because nothing on this device
 * has the letters for it.
 */
export async function makePdf(
  name: string,
  content: string,
  pictures: readonly string[] = [],
  isMarkdown: boolean = false,
): Promise<MadeFile | null> {
  const blob = await writePdf({
    title: cut(name.replaceAll('-', ' '), 60),
    text: (isMarkdown ? writtenOut(content) : asSeen(content)) || 'Vexora',
    isMarkdown,
    // A document is sent on, and whoever reads it need not know what it was made with.
    footer: isMarkdown ? '' : `Vexora · ${new Date().toLocaleString()}`,
    picture: pictures[0],
  })
  return blob && { blob, filename: `${safeFilename(name || 'Vexora')}.pdf` }
}

export function writePdf(manuscript: Manuscript): Promise<Blob | null> {
  return guard('Making a PDF', () => atDesk('writePdf', [manuscript]), null)
}
