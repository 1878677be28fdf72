/** What a sign-in says before it begins: exactly what its provider will ask for, where that is known. */
export function consentText125(
  service: string,
  permissions: readonly string[] | null | undefined,
  provider = 'Google',
): string {
  const start = `Signing in to ${service} — ${provider} will ask`
  return permissions?.length
    ? `${start} you to allow: ${permissions.join('; ')}. Vexora can only read what you allow here.`
    : `${start} what Vexora may do. Vexora can only read what you allow there.`
}
