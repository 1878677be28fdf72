/** Chinese has no blanks, so it has a form of its own. */
export const zh = {
  signs: /位|个字符|字符/u,
  andReadIt: /[，,]?(?:并|然后|再)?(?:大声)?[读念](?:出来|给我听)/u,
  earlyInDay: /一早|清早/u,
  justOnce: /就这次|只今[天晚]/u,
  onlyThen: /只|仅/u,
  spokenReminder: /语音提醒/u,
  chat: /聊天|对话/u,
  logIt: /记录一下|记录下来|记下来|记一下|记下|記下來/u,
  logs: /记录/u,
  progress: /进展/u,
  over: /比/u,
  and: /和|跟/u,
  setsOf: /组/u,
  night: /昨晚|昨夜/u,
  beforeOrAfter: /[饭餐][前后]/u,
  lacks: /用完了|没了/u,
  promised: /答应(?:了)?/u,
  asksOfLog: /多少|多[远遠]|[几幾]公里|几次|多久/u,
  ofSomebody: /^[^我]*(?:(?<!其)他|[她谁誰])/u,
  advice: /应该|應該|可以|需要|如果/u,
  spans: /天|周|个月/u,
  most: /最长|最多|最高/u,
  least: /最短|最少|最低/u,
  average: /平均/u,
  kin: /妈妈|爸爸|女儿|儿子|妻子|老婆|丈夫|老公|姐姐|妹妹|哥哥|弟弟|朋友|同事|奶奶|爷爷|狗|猫/u,

  standing: /体温|身高/u,

  upright: /竖[版屏]?|手机(?:壁纸|屏)/u,
  wide: /横[版屏]|宽屏|桌面壁纸/u,
  square: /正方形|方形/u,
  hoursAhead: /(?:接下来|未来).{0,4}小时/u,
  daysAhead: /预报|(?:[几\d一二三四五六七十]|未来.{0,3})天/u,
  now: /现在|目前/u,
  byNow: /现在|目前|一共|总共|到现在/u,
  belongs: /应该在|属于|是放/u,
  stillThere: /你?还?在(?:那里|那儿)?吗?/u,

  couldItBe: /可以/u,

  howFar: /(?:还(?:要|需要)多久|(?:做|写|建)?(?:到哪(?:里|儿)?了|好了吗|完了吗|完成了吗)|进度(?:怎么样|如何)?)/u,

  calls: /等等|等一下|不/u,
  undo: /(?:全部)?(?:撤销|撤回)|取消刚才的(?:操作)?/u,
  bringBack: /恢复/u,
  undoChange: /撤销(?:刚才的|上次的)?(?:修改|更改)/u,

  mailAbout: /邮件关于/u,

  onPage: /(?:页面|网页|屏幕)[上里中]?/u,
  makesFile: /新建|创建|添加/u,

  textToCome:
    /我(?:接下来|等一下|等下|稍后|马上|待会儿?|一会儿?|将|会|要){1,2}(?:给|发|贴|粘贴)(?:给)?你?的(?:文字|文本|内容|文章|消息)/u,

  allOfThem: /全部|所有|都|这些/u,
  goesFirst: /(?:放在?)?最?[先前]/u,
  goesLast: /(?:放在?)?最后/u,
  firstComes: /先/u,

  deletesFile: /删了|移除|刪除|刪掉/u,
  sendsFile: /看|看看|显示|顯示|发|发送|下载|給|给/u,
  printsFile: /打印/u,
  codeOfFile: /代码|代碼|内容|內容/u,
  writesFile: /写|生成/u,
  renamesFile: /重命名|改名|重新命名/u,
  newName: /(?:重命名|重新命名|改名)?[为為成]/u,
  isThere: /有|存在|吗/u,
  besideOrder: /我|想|要/u,
  inProject: /项目|里/u,
  whatIsInside:
    /(?:这个|這個|项目|專案|里面?|裡面?|中|现在|一共|都|有)*(?:哪些|什么|什麼|多少个?|几个)文件[吗呢啊]?|列出(?:所有|全部)?的?文件/u,
  littleSigns: /请|請|把|将|將|给我|給我|帮我|幫我|一下|文件|吧|的/u,

  pointsBack: /[它他她这那]/u,

  thatNote: /[这那][个条]?笔记/u,

  yourTurn: /继续吧?|到你了/u,
  signedIn: /(?:登录|登入)(?:好)?了/u,
  wrong: /错了?|不对/u,
  heard: /听说|据说|有人告诉|这里写着/u,
  rang: /打电话/u,

  someone: /我|他|她/u,
  you: /你/u,
  thisThing: /这|这件事/u,
  soOrBut: /但|所以|那就?/u,
  tellsOfMe: /我/u,
  dontForget: /别忘了/u,

  notFound: /找不到/u,
  keepGoing: /继续|繼續|接着做/u,
  theOther: /另(?:外)?一?个/u,
  whatYouDo: /你?(?:现在|正在|在)*(?:做|干)的(?:事情?)?/u,
  aboutNews: /新闻|新聞/u,
  nods: /收到|明白|记下了/u,
  welcomes: /不客气|不用谢|你好/u,
  ofBuild: /[它这]/u,
  onlyThis: /[只仅]|而不是/u,
  changesIt: /改成|换成/u,
  endOfMonth: /(?<![一二三四五六七八九十\d])月[底末]/u,
  feasts: /圣诞|春节|复活节/u,
  endOfYear: /年[底末]/u,
  tasksOfDay: /[要该]做/u,

  itThere: /[它这那]/u,
  whichOfThem: /第[一二三四五]/u,
  thisChat: /这个(?:聊天|对话)/u,
  oneFile: /一个/u,
  agrees: /是的?|对/u,

  theUser: /用户/u,
  i: /我/u,
  me: /[我咱]/u,
  iLive: /我住|我家/u,
  supposes: /如果|假如/u,

  toldYou: /我(?:跟你|对你)?(?:告诉|给|发给)(?:过)?你|我们(?:说|聊|谈)过/u,
  onWeb: /网上/u,

  livesIn: /住在/u,
  isAged: /\d+岁/u,
  likes: /(?:不)?喜欢(.+)/u,
  ofHomes: /住|搬|家/u,
  forgets: /忘记|删除/u,
  allOfMe: /全部|所有|一切|关于我/u,

  lasts: /过敏|生日|怀孕|素食/u,
  asksName: /我叫什么|我的名字|我是谁/u,
  reviews: /逾期|过期/u,
  hasCome: /到了/u,
  oneMore: /又.?一/u,
  corrects: /不对|不是|更正/u,

  overThere: /那里|那儿|那边/u,
  here: /这里|这儿/u,
  whatHour: /几点/u,
  looksLike: /长什么样/u,
  ofLyrics: /歌词/u,
  ofVideos: /视频/u,
  ofPictures: /图片|照片/u,
  ofWiki: /维基/u,
  ofFilms: /电影/u,
  toDownload: /下载/u,
  thorough: /深入|附上?来源/u,

  // “The wedding is on the 12th, I need the dress before”
  sooner: /之前|以前/u,

  invitesHer: /邀请[她他]们?|[把请][她他]们?/u,
  invites: /邀请/u,

  limits: /之?前|之?后|以[上下]|只|第一/u,
  noLonger: /不再|再也不|已经不|没有?再/u,
  gaveBack: /退(?:了|货|款)/u,

  passesOn: /(?<=[她他]们?)[她他]们?(?:说|写)(?:了|的)/u,

  ofLetters: /期待您的|如有(?:任何)?(?:疑问|问题)|随时(?:与我)?联系|希望您一切|请查收|附件/u,

  inOrderTo: /为了/u,
  mayBeLate: /到达|抵达|降落|起飞|航班|飞机|火车|高铁/u,
  isToCome: /会到|到货/u,
  forTheNight: /上床|晚安/u,
  thisWeek: /这(?:个?星期|周)|本周/u,
  sleepsNow: /午睡|小睡|睡一会|打个盹|刚下夜班/u,
  newProject: /(?:新建|创建|建)(?:一个)?项目/u,
  notNeeded: /不(?:用|需要|必)了?/u,

  giftCards: /(?:礼品|充值|点)卡/u,

  really: /诈骗|骗局|真的|可信/u,

  whom: /[他她]们?/u,

  asName: /(?<=存|保|记)[成为]/u,

  justThat: /把?(?:它|这个?|那个?|它们|[这那]些(?:东西)?)/u,

  oneOfThem: /[她他]/u,

  allOfThese: /[她他]们/u,

  whoseItIs: /[他她]的/u,

  above: /上面/u,

  thisOrThe: /这/u,

  lists: /(?:所有|全部|哪些)(?:的)?(?:清单|列表)/u,
  listApart: /(?:单独|另外?)(?:的|一个|一份|列?个?)*(?:清单|列表|名单)/u,

  theReminders: /提醒/u,
  theRoutines: /例行(?:任务|事项)/u,
  saysOther:
    /(?:等会|一会|待会|以后|稍后|晚点)儿?再?(?:告诉你|说)|(?:我)?(?:还)?不知道|你(?:来)?(?:决定|选)|不需要了|不用了|老样子|其实|(?:你)?(?:能|可以)(?:帮我)?|翻译|解释/u,
}
