/** What one service answers better than a search of the web: a row of the tools, and what it takes. */
export interface LiveAsk {
  type:
    | ('weather' | 'weather-forecast' | 'weather-hourly' | 'weather-alerts')
    | ('clock' | 'crypto' | 'share' | 'exchange' | 'github')
    | ('image_search' | 'wiki' | 'movie' | 'lyrics' | 'http_check' | 'fetch_json')
    | ('youtube' | 'sports' | 'download' | 'joke' | 'fact')
    | 'web_search'
  /** Nothing where the place is the user's own. */
  city?: string
  /**
   * Where nothing is found, the model answers as if nobody had looked: "Scheiß Wetter" names no town, and jokes it knows
   * itself.
   */
  isGuess?: true
  /** The town that was spoken of before: "And skiing?" names none, but who knows all towns? */
  before?: string
  coin?: string
  q?: string
  input?: string
  url?: string
  title?: string
  artist?: string
}
