export const signIns = { none: 'No sign-in', 'oauth-2.1': 'OAuth 2.1', 'bearer-api-key': 'Bearer API key' } as const

export type SignInMode = keyof typeof signIns

/** What the app says of a server that the user has added, whatever a stored record says of it. */
export function aboutOwnServer(wanted: string): { authMode: SignInMode; desc: string; perms: string[] } {
  const authMode = Object.hasOwn(signIns, wanted) ? (wanted as SignInMode) : 'none'
  return { authMode, desc: `MCP server · ${signIns[authMode]}`, perms: ['Talk to this MCP server on your behalf'] }
}
