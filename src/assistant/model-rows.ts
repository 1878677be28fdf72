/*
 * Builds the settings group that tells which model answers, together with the handlers for its
 * rows. The two presses open the picker through `late`, for the open chat or for all chats. The
 * switch goes to setSingleModel, which looks for a preferred model before it turns the single
 * model on.
 */
import { chatModelLine, choosingFor, modelLine } from '#assistant/chat-model'
import { askForModels } from '#assistant/known-models'
import { modelList } from '#assistant/model-list'
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Markup } from '#kit/markup'
import { actionRow, settingGroup, switchRow } from '#kit/setting-rows'
import { pickedModel76 } from '#models/picked-model'
import { appNames } from '#rules/app-names'

/** Which of the connected models answers: in the open chat, or everywhere. */
export function modelRows(): Markup | null {
  const { singleModel76, preferredModel76 } = state
  return settingGroup('Who answers', [
    actionRow({ title: 'Model for this chat', about: chatModelLine(choosingFor()), press: 'pickModel', forward: true }),
    switchRow({
      title: appNames.sameModel,
      about: 'One model answers every turn — no switching when it is down',
      name: 'singleModel',
      on: singleModel76,
    }),
    // While each chat has its own, this one would answer nowhere.
    ...(singleModel76
      ? [
          actionRow({
            title: 'Preferred model',
            about: preferredModel76 ? modelLine(preferredModel76) : 'Not picked yet',
            press: 'preferModel',
            forward: true,
          }),
        ]
      : []),
  ])
}

export const modelPresses = {
  pickModel: () => void late.openModelPicker76?.(),
  preferModel: () => void late.openModelPicker76?.('preferred'),
}

export const modelChanges = { singleModel: (value: string) => setSingleModel(value === 'on') }

/**
 * Keeps a preferred model that is already set. Otherwise it takes the one picked in the chat, then
 * the first that is ready, and asks for the models only if both are lacking. When still none is
 * found it stays empty, and the row says "Not picked yet".
 */
async function setSingleModel(on: boolean): Promise<void> {
  if (on && !state.preferredModel76) {
    const picked = pickedModel76(choosingFor())
    if (!picked && !firstThere()) await askForModels(() => undefined)
    state.preferredModel76 = picked || firstThere()
  }
  // Set after the wait, so the switch doesn't count before the search for a model is over.
  state.singleModel76 = on
  save()
}

/** One that nobody has set up would leave every question without an answer. */
function firstThere(): string {
  const rows = modelList(null).groups.flatMap((group) => group.rows)
  // Gives the empty string when each row is missing or blocked.
  return rows.find(({ missing, block }) => !missing && !block.blocked)?.id ?? ''
}
