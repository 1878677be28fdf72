/*
 * Holds Japanese wordings, often cut before the ending: “メールが来” is found in “メールが来た” and in
 * “メールが来ました”.
 */
import type { Patterns } from '#wishes/patterns'

export const ja: Patterns = {
  heard: /メールが来|電話が来|電話があ|連絡が(?:来|あ)|言われ|言って(?:い|る|た)|書いて(?:あ|き)/u,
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
