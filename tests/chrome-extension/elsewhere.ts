import { mayReadPicture } from './wall'

/** What a page shows of another site, for whoever reads it there. */
export interface Elsewhere {
  text: string
  dataUrl: string
}

const patience = { answer: 4000, bytes: 3_000_000 }

/** No cookies go along, so nobody learns by it who looks at the page. */
async function fetchAsNobody(url: string): Promise<Elsewhere | null> {
  if (!/^https?:/.test(url)) return null
  const signal = AbortSignal.timeout(patience.answer)
  const answer = await fetch(url, { credentials: 'omit', cache: 'force-cache', referrerPolicy: 'no-referrer', signal })
  const file = await answer.blob()
  if (!answer.ok || file.size > patience.bytes) return null
  const isText = file.type.startsWith('text/')
  return { text: isText ? await file.text() : '', dataUrl: isText ? '' : await dataUrlOf(file) }
}

async function dataUrlOf(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  return `data:${file.type};base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))}`
}

export function listenForElsewhere(): void {
  chrome.runtime.onMessage.addListener(({ type, url, isPicture }, { tab }, answer) => {
    if (type !== 'vexora-elsewhere') return
    if (isPicture && !mayReadPicture(tab!.id!, url)) return void answer(null)
    void fetchAsNobody(url).then(answer, () => answer(null))
    return true
  })
}
