import { catalogue } from '#core/says'
import { cut, textOf } from '#rules/text'
import english from './says/en.json'

export const changesSays = catalogue('connectors/changes', english)
export type ChangesSays = ReturnType<typeof changesSays>

/** Why a service has not done it, by its code. What it has told of that stands in brackets. */
export function failureIn(says: ChangesSays, code?: string, detail?: string): string {
  return says.oneOf('failure', code ?? '', { detail: cut(textOf(detail).trim(), 200) })
}
