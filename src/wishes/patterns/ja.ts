import type { Patterns } from '#wishes/patterns'

export const ja: Patterns = {
  logIt: /記録して|メモして/u,
  logs: /記録/u,
  progress: /進捗/u,
  asksOfLog: /どのくらい|どれくらい|何キロ|何時間|いくら|何歩/u,
  advice: /べき/u,

  deletesFile: /削除/u,
  sendsFile: /見せて/u,
  littleSigns: /を|してください/u,

  keepGoing: /続けて/u,
  aboutNews: /ニュース/u,

  theUser: /ユーザー/u,
  me: /[私僕俺]/u,
}
