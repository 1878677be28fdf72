import { safely } from '#rules/text'
import { elsewhere } from './banners-here'

/** No style hears of a mouse that only scripts move, and many a hint is there only by that. So each is written once more for what has this mark. */
const mark = 'data-vexora-mouse'
const underMouse = new CSSStyleSheet()
export async function showUnderMouse(control: Element | null): Promise<void> {
  for (const one of document.querySelectorAll(`[${mark}]`)) one.removeAttribute(mark)
  for (let one = control; one; one = one.parentElement) one.setAttribute(mark, '')
  const sheets = control ? await Promise.all([...document.styleSheets].map(rulesOf)) : []
  const ofMouse = sheets
    .flatMap((rules) => [...rules].map(({ cssText }) => cssText))
    .filter((text) => text.includes(':hover'))
  underMouse.replaceSync(ofMouse.join('\n').replaceAll(':hover', `[${mark}]`))
  document.adoptedStyleSheets = [...document.adoptedStyleSheets.filter((one) => one !== underMouse), underMouse]
}

async function rulesOf(sheet: CSSStyleSheet): Promise<Iterable<CSSRule>> {
  const own = safely(() => sheet.cssRules, null)
  if (own || !sheet.href) return own ?? []
  const read = new CSSStyleSheet()
  read.replaceSync((await elsewhere(sheet.href)).text)
  return read.cssRules
}
