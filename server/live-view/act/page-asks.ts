import type { Dialog, Page } from 'playwright-core'
import { hostOf } from '#rules/pages/question-before-sending'
import type { ServerSays } from '../../says'
import type { Pile } from '../pile'
import { addressOf } from '../seen/snapshot'
import { type Answer, ask, type Question } from './questions'

/** What the pages of a tab ask in windows of the browser. */
export interface PageAsks {
  follow(page: Page): void
  /** The user is asked on a sheet that lies over that page. */
  ask(page: Page, question: Question): Promise<Answer>
}

/** Pages that ask without an end are no longer listened to. */
const mostQuestions = 12

export function openPageAsks(
  say: ServerSays,
  pile: Pile,
  size: () => { width: number; height: number },
  isOver: () => boolean,
  follow: (sheet: Page) => void,
): PageAsks {
  let questions = 0

  async function askOver(page: Page, question: Question): Promise<Answer> {
    const sheet = await ask(page.context(), question, size())
    follow(sheet.page)
    if (isOver() || page.isClosed()) await sheet.page.close()
    else {
      const dismiss = () => void sheet.page.close().catch(() => undefined)
      page.once('close', dismiss)
      // On top of all: windows that the page has opened may stand still with it.
      pile.put({ page: sheet.page, address: addressOf(page), dismiss })
    }
    const answer = await sheet.answered
    pile.take(sheet.page)
    await sheet.page.close().catch(() => undefined)
    return answer
  }

  async function answer(page: Page, dialog: Dialog): Promise<void> {
    const kind = dialog.type()
    if (kind === 'beforeunload') return dialog.accept()
    questions += 1
    if (questions > mostQuestions) return dialog.dismiss()
    const given = await askOver(page, {
      from: say(kind === 'alert' ? 'page.says' : 'page.asks', { who: hostOf(page.url()) || say('page.this') }),
      text: dialog.message().slice(0, 5000),
      yes: say('page.yes'),
      ...(kind !== 'alert' && { no: say('page.no') }),
      ...(kind === 'prompt' && { field: { name: say('page.field'), text: dialog.defaultValue() } }),
    })
    if (given.yes) await dialog.accept(kind === 'prompt' ? given.text : undefined)
    else await dialog.dismiss()
  }

  return {
    follow(page) {
      page.on('dialog', (dialog) => void answer(page, dialog).catch(() => dialog.dismiss().catch(() => undefined)))
      page.on('framenavigated', (frame) => {
        if (frame === page.mainFrame()) questions = 0
      })
    },
    ask: askOver,
  }
}
