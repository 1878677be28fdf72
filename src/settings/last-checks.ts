/** What was last found out on the user's wish, for the rows that show it as long as the page lives. */
export const answers: { notice: string; updates: string; services: string } = {
  notice: '',
  updates: '',
  services: 'Check',
}
