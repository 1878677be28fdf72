import { promptSheet176 } from '#kit/dialogs'

/** It goes to the reader alone: no chat and no model ever holds it. Null when its user doesn't know it. */
export function passwordFor(name: string, wasWrong: boolean): Promise<string | null> {
  return promptSheet176(`${name} is locked`, {
    label: wasWrong ? 'That password does not open it.' : 'It is read with its password, which stays on this device.',
    placeholder: 'Password',
    confirmLabel: 'Open',
    isSecret: true,
  })
}
