/** The first part of a code such as "pt-BR"; English when there is none. */
export function shortCode(code?: string | null): string {
  return (code ?? '').slice(0, 2).toLowerCase() || 'en'
}
