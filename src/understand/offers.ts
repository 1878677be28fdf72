import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import type { Dispatch } from '#turn/context'
import type { Reading } from '#understand/reading'

declare module '#core/late' {
  interface Offers {
    understandTurn20(text: string, chat: Chat, files: Attachment[], generation: Generation): Promise<Reading>
    /** Acts on what was understood, where a feature rather than an answer is asked for. */
    applyUnderstanding20(
      text: string,
      chat: Chat,
      reading: Reading,
      context: { files: Attachment[]; generation: Generation; background: boolean; fromUser: boolean },
    ): Promise<Dispatch>
  }
}
