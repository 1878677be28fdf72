import { pinnedModel76 } from '#models/catalogue'
import { isReadInPart } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { tellingOf } from '#rules/language/languages'
import type { AnsweringTurn } from '#talk/turn-record'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'

/** Whoever pastes a whole book would take the answer for one to all of it. */
export function tellReadInPart({ answer, answered, chat, text }: AnsweringTurn): void {
  if (answered || !isReadInPart(pinnedModel76() || pickedModel76(chat), text)) return
  tellBeside(answer, turnSays(tellingOf(text, chat.messages))('data.readInPart'))
}
