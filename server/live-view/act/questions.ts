/*
 * Puts a question to the user as a page of its own and gives back what they choose. A new page in
 * the same browser context gets a small form, the form is filled in from the question, and a
 * second call into the page waits for a button or Enter. The caller receives the page while the
 * answer is still pending, so it can show the page first, and it has to close it afterwards.
 */
import type { BrowserContext, Page } from 'playwright-core'

/** What a browser asks in a window of its own. Nobody sees such a window here, so a page of ours asks instead. */
export interface Question {
  /** Who asks. */
  from: string
  text: string
  /** The field's name and what stands in it already, when words are asked for. */
  field?: { name: string; text: string }
  yes: string
  /**
   * Left out or empty, the second button stays hidden and the sheet can only be agreed to.
   */
  no?: string
}

export interface Answer {
  yes: boolean
  /**
   * What stands in the field on a yes; empty on a no, or where no field was asked for.
   */
  text: string
}

const sheet = `<!doctype html><meta charset="utf-8"><style>
*{box-sizing:border-box}
body{margin:0;min-height:100vh;display:grid;place-items:center;padding:16px;background:#d7d9de;color:#1b1d22;font:17px/1.5 system-ui,sans-serif}
main{width:min(480px,100%);padding:24px;border-radius:16px;background:#fff;box-shadow:0 12px 40px #0003}
h1{margin:0 0 8px;font-size:15px;font-weight:600;color:#5b606b;overflow-wrap:anywhere}
p{margin:0;white-space:pre-wrap;overflow-wrap:anywhere;max-height:50vh;overflow:auto}
input{width:100%;margin-top:16px;padding:10px 12px;border:1px solid #9aa0ac;border-radius:8px;font:inherit}
div{display:flex;flex-wrap:wrap;justify-content:flex-end;gap:12px;margin-top:24px}
button{min-width:88px;min-height:44px;padding:8px 20px;border:0;border-radius:10px;background:#e8eaee;color:inherit;font:inherit;font-weight:600}
#yes{background:#1b1d22;color:#fff}
[hidden]{display:none}
</style><main><h1></h1><p></p><input hidden><div><button id="no" hidden></button><button id="yes"></button></div></main>`

export async function ask(
  context: BrowserContext,
  question: Question,
  size: { width: number; height: number } | null,
): Promise<{ page: Page; answered: Promise<Answer> }> {
  const page = await context.newPage()
  if (size) await page.setViewportSize(size)
  await page.setContent(sheet)
  await page.evaluate(({ from, text, field, yes, no }) => {
    const one = <T extends HTMLElement>(name: string) => document.querySelector<T>(name)!
    const [input, agree, refuse] = [one<HTMLInputElement>('input'), one('#yes'), one('#no')]
    document.title = from
    // Set as textContent, so markup in a question shows as plain letters and adds no elements to
    // the sheet.
    one('h1').textContent = from
    one('p').textContent = text
    agree.textContent = yes
    refuse.textContent = no ?? ''
    refuse.hidden = !no
    input.hidden = field === undefined
    input.ariaLabel = field?.name ?? ''
    input.value = field?.text ?? ''
    // With the focus here, Enter presses the button; in the field, the key handler set below does
    // that.
    if (field === undefined) agree.focus()
    else input.focus()
  }, question)
  // Not awaited, since it settles only once somebody answers, or fails when the page is closed.
  const answered = page.evaluate(
    () =>
      new Promise<Answer>((answer) => {
        const input = document.querySelector('input')!
        const agree = () => answer({ yes: true, text: input.value })
        document.querySelector<HTMLElement>('#yes')!.onclick = agree
        document.querySelector<HTMLElement>('#no')!.onclick = () => answer({ yes: false, text: '' })
        input.onkeydown = ({ key }) => key === 'Enter' && agree()
      }),
  )
  // One that is taken away was not agreed to.
  return { page, answered: answered.catch(() => ({ yes: false, text: '' })) }
}
