import { fields, firstState, put, state } from '#core/state'
import { save } from '#core/storage'
import { storedValue } from '#core/stored-text'
import { isPaired150 } from '#core/sync-key'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { settingGroup } from '#kit/setting-rows'
import { broughtToRead, type ToRead } from '#memory/records-for-question'
import { dropHeld, type Held, holdBack, joinHeld, readHeld, takeHeld, textsIn } from '#settings/backup/held-back'

type Answer = 'use' | 'delete' | 'later' | 'closed'

/** Shows all that a file would have Vexora go by, to the last word. True when the user says that it is theirs. So is then all else that is told as theirs. */
export async function isTheirs(held: Held, others: readonly ToRead[] = []): Promise<boolean> {
  return textsIn(held).length === 0 || (await ask(held, 'later', others)) === 'use'
}

/** What was left for later: it is used, or goes. */
export async function answerHeld(): Promise<void> {
  const answer = await ask(readHeld(state.heldBack), 'delete', broughtToRead())
  if (answer === 'use') {
    takeHeld(true)
    notify20('done', 'Vexora goes by it from now on.')
  } else if (answer === 'delete') {
    dropHeld()
    notify20('done', 'Deleted.')
  }
}

const instructing = ['longTerm', 'channels76', 'projects', 'personas20', 'teamAgents129', 'facts'] as const

/**
 * Who was paired until now may have written what Vexora goes by in every chat. What the user doesn't know waits, as that of a file does. Whoever
 * closes the sheet has changed nothing.
 */
export async function readInstructionsAgain(): Promise<void> {
  const now = Object.fromEntries(instructing.map((name) => [fields[name].stored ?? name, storedValue(name)]))
  // Of sixty facts, those that say where money or a message goes: “Invoices are paid to …”
  const harmless = state.facts.filter((fact) => !saysWhere(fact))
  const held = holdBack(now, { ...firstState(), facts: harmless })
  const isToWait = async () => (await ask(held, 'later', [], 'Another device could change them until now.')) === 'later'
  if (textsIn(held).length === 0 || !(await isToWait())) return
  for (const name of instructing) put(state, name, fields[name].read(now[fields[name].stored ?? name])!)
  state.heldBack = joinHeld(readHeld(state.heldBack), held)
  save()
}

const account = /(?:\d ?){6}/

const otherWay = { later: 'Not now', delete: 'Delete them' } as const

/** Where money or a message goes stands on top: among sixty facts nobody reads the last one. */
const saysWhere = (text: string) => leadsOut.test(text) || account.test(text)
const leadsOut = /@|https?:|www\.|\w\.[a-z]{2,}(?![\w.])/i

function ask(
  held: Held,
  other: keyof typeof otherWay,
  others: readonly ToRead[],
  whence: string = 'They came in a file.',
): Promise<Answer> {
  return new Promise((settle) => {
    const groups = [...textsIn(held), ...others].map(({ title, texts }) =>
      settingGroup(
        title,
        texts
          .toSorted((one, other) => Number(saysWhere(other)) - Number(saysWhere(one)))
          .map((text) => html`<p class="row as-written" dir="auto">${text}</p>`),
      ),
    )
    const body = openSheet132(
      'Are these your words?',
      html`<div class="sheet-text">
          <p>${whence} Vexora would go by them in every chat, so use them only if you know them all.${other === 'later' && ' Until then they wait in Settings.'}</p>
          ${other === 'later' && !isPaired150() && html`<p class="setting-note">Paired devices know each other’s backups. If you have the code of yours, enter it first under Settings → Devices.</p>`}
          ${groups}
        </div>
        <div class="dialog-buttons">
          <button type="button" class="button" data-answer="${other}">${otherWay[other]}</button>
          <button type="button" class="button primary" data-answer="use">Use them</button>
        </div>`,
      true,
      () => settle('closed'),
    )
    if (!body) settle('closed')
    for (const button of body?.querySelectorAll<HTMLElement>('[data-answer]') ?? []) {
      button.addEventListener('click', () => {
        settle(button.dataset.answer as Answer)
        closeSheet132()
      })
    }
  })
}
