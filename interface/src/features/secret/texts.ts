/*
 * Holds the words of secret chats in English, Russian and Kazakh and picks the set that fits the
 * reader. Each language has a common part and two variants of what depends on the place, one for
 * the desktop app and one for the browser. `secretTexts` chooses the language through
 * `secretLanguage`, then the place, and merges both into one flat object. Views get it from the
 * hook `useSecretTexts`; code outside React, such as the question before a start, calls
 * `secretTexts` with a language it was given.
 */
import { useI18n } from '@/i18n/i18n'
import { config } from '@/lib/config'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { secretLanguage } from './menu-text'

/** What depends on where the chats live. */
type Place = {
  /**
   * Four sentences in a fixed order: who can read the chat, where it lives, what erases it for
   * good, and what holds for forwarding and screenshots. As a tuple it makes the compiler refuse a
   * list with a sentence too few or too many.
   */
  intro: readonly [string, string, string, string]
  /**
   * Stands in the question before a chat is started, so it has to say what can be lost before the
   * person agrees.
   */
  startCopy: string
  /**
   * The same warning for the one who is invited, shown above the buttons that accept and decline.
   */
  requestCopy: string
  /**
   * The small line under the name in the header. Neither variant speaks of a phone: they say "Only
   * on this computer" and "Only in this browser".
   */
  phoneOnly: string
  /**
   * Shown when `secretSupported` says no, both on the screen and when somebody tries to start a
   * chat. The advice differs: the app asks for an update, the browser names what it lacks.
   */
  unavailable: string
}

/**
 * Goes into the computer texts alone, which say that the chat isn't on the website either. It is
 * put into the strings once, when this module is loaded.
 */
const site = config.webHost

/**
 * English is also the pattern for the other languages: its keys become the type `Common`. `{name}`
 * in `waiting` and `requestTitle` isn't a template expression but a mark that the views replace
 * through `fill`, so a translation has to keep it exactly, wherever it falls in the sentence. With
 * the name Anna, `requestTitle` becomes "Anna invites you to a secret chat".
 */
const en = {
  title: 'Secret chat',
  introTitle: 'Secret chat',
  startAsk: 'Start a secret chat?',
  start: 'Start',
  cancel: 'Cancel',
  waiting: 'Waiting for {name} to accept on their device.',
  waitingOld: 'If they have an older version of Velmo, the request will appear after they update.',
  requestTitle: '{name} invites you to a secret chat',
  accept: 'Accept',
  decline: 'Decline',
  acceptedElsewhere: 'This request was already accepted on another device.',
  elsewhere: 'Open on another device',
  elsewhereCopy: 'A secret chat lives on one device. Open it where it was started or accepted.',
  closed: 'Secret chat closed',
  closedByPeer: 'The other person closed this secret chat. The messages were erased.',
  closedByMe: 'You closed this secret chat. The messages were erased.',
  remove: 'Remove from list',
  close: 'Close secret chat',
  closeAsk: 'Close the secret chat?',
  closeCopy: 'Messages will be erased for both of you and the keys destroyed. This cannot be undone.',
  verify: 'Verify key',
  verifyCopy:
    'Compare these symbols and digits with what the other person sees on their phone — ideally in person or on a call. If they match, nobody is in between.',
  placeholder: 'Message',
  failed: 'Not sent. Tap to retry.',
  deleteBoth: 'Delete for both',
  copy: 'Copy',
  reply: 'Reply',
  photo: 'Photo',
  file: 'File',
  tooLarge: 'Files in a secret chat are limited to 20 MB.',
  screenshot: 'Screenshot taken',
  screenshotMine: 'You took a screenshot',
  downloadFailed: 'Could not load. Tap to retry.',
  needDm: 'Send them a regular message first — a secret chat starts from a direct chat.',
  tooMany: 'Too many secret chats. Try again tomorrow.',
  section: 'Secret chats',
  notOpened:
    'Your secret chats can’t be opened right now. They are still here: Velmo tries again every minute.',
}

/**
 * A key added to `en` has to be added to `ru` and `kk` as well, or the types no longer fit. The
 * values are plain strings here; with `as const` on `en` each translation would have to equal the
 * English words.
 */
type Common = typeof en
/**
 * Both places are required, so a language can't be added with texts for the browser alone.
 */
type Language = { common: Common; computer: Place; browser: Place }

/**
 * The first sentence of `intro` is the same in both places, so it is written once for each
 * language and put into both lists. What differs between computer and browser begins with the
 * second sentence.
 */
const enFirst = 'End-to-end encrypted: only the two of you can read it. Not even Velmo can.'
/**
 * Read by more than those who chose Russian: `secretLanguage` also sends `ky`, `tg` and `uz` here.
 */
const ruFirst = 'Сквозное шифрование: прочитать чат можете только вы двое. Даже Velmo не может.'
/**
 * Used for `kk` alone. A change of meaning in one of these three sentences has to be made in the
 * other two by hand, as the compiler compares only their types.
 */
const kkFirst = 'Толық шифрланған: чатты тек екеуіңіз оқи аласыздар. Тіпті Velmo да оқи алмайды.'

/**
 * The keys are exactly what `secretLanguage` can return, so a lookup always finds a table. Another
 * language needs an entry here, one in `texts` of `menu-text` and, unless it is to fall back to
 * English, one in `languages` there. The tables are built once and hold both places, as the place
 * is chosen only when texts are asked for.
 */
const tables: Record<'en' | 'ru' | 'kk', Language> = {
  en: {
    common: en,
    computer: {
      intro: [
        enFirst,
        `The chat lives only on this computer. It is not on your phone, other devices or ${site}.`,
        'Delete the app, sign out or reinstall the system — and the chat is gone for good.',
        'No forwarding. Screenshots and screen recording of this window are blocked.',
      ],
      startCopy: `The chat will exist only on this computer — yours and one device of the other person. It will not be on your phone or ${site}, and it cannot be restored after you sign out.`,
      requestCopy: 'It will open only on this computer. It will not be on your phone or other devices.',
      phoneOnly: 'Only on this computer',
      unavailable: 'Secret chats are not available in this app version — please update Velmo.',
    },
    browser: {
      intro: [
        enFirst,
        'The chat lives only in this browser. It is not on your phone, in the desktop app or in other browsers.',
        'Clear site data, use a private window or sign out — and the chat is gone for good.',
        'No forwarding. Browsers cannot block screenshots — leave the tab and the chat is hidden.',
      ],
      startCopy:
        'The chat will exist only in this browser — yours and one device of the other person. Clearing site data, private browsing or signing out erases it for good.',
      requestCopy: 'It will open only in this browser. Clearing site data erases it for good.',
      phoneOnly: 'Only in this browser',
      unavailable: 'Secret chats are not available in this browser (no IndexedDB or WebCrypto).',
    },
  },
  ru: {
    common: {
      title: 'Секретный чат',
      introTitle: 'Секретный чат',
      startAsk: 'Начать секретный чат?',
      start: 'Начать',
      cancel: 'Отмена',
      waiting: 'Ждём, пока {name} примет приглашение на своём устройстве.',
      waitingOld: 'Если у собеседника старая версия Velmo, приглашение появится после обновления.',
      requestTitle: '{name} приглашает вас в секретный чат',
      accept: 'Принять',
      decline: 'Отклонить',
      acceptedElsewhere: 'Это приглашение уже приняли на другом устройстве.',
      elsewhere: 'Открыт на другом устройстве',
      elsewhereCopy: 'Секретный чат живёт на одном устройстве. Откройте его там, где его начали или приняли.',
      closed: 'Секретный чат закрыт',
      closedByPeer: 'Собеседник закрыл этот секретный чат. Сообщения стёрты.',
      closedByMe: 'Вы закрыли этот секретный чат. Сообщения стёрты.',
      remove: 'Убрать из списка',
      close: 'Закрыть секретный чат',
      closeAsk: 'Закрыть секретный чат?',
      closeCopy: 'Сообщения будут стёрты у вас обоих, а ключи уничтожены. Это нельзя отменить.',
      verify: 'Проверить ключ',
      verifyCopy:
        'Сравните эти символы и цифры с тем, что видит собеседник на своём телефоне, — лучше при встрече или во время звонка. Если они совпадают, между вами никого нет.',
      placeholder: 'Сообщение',
      failed: 'Не отправлено. Нажмите, чтобы повторить.',
      deleteBoth: 'Удалить у обоих',
      copy: 'Скопировать',
      reply: 'Ответить',
      photo: 'Фото',
      file: 'Файл',
      tooLarge: 'Файлы в секретном чате — не больше 20 МБ.',
      screenshot: 'Сделан снимок экрана',
      screenshotMine: 'Вы сделали снимок экрана',
      downloadFailed: 'Не загрузилось. Нажмите, чтобы повторить.',
      needDm: 'Сначала напишите человеку обычное сообщение — секретный чат начинается из личного.',
      tooMany: 'Слишком много секретных чатов. Попробуйте завтра.',
      section: 'Секретные чаты',
      notOpened: 'Сейчас секретные чаты не открываются. Они на месте: Velmo пробует снова каждую минуту.',
    },
    computer: {
      intro: [
        ruFirst,
        `Чат живёт только на этом компьютере. Его нет ни на телефоне, ни на других устройствах, ни на ${site}.`,
        'Удалите приложение, выйдите из аккаунта или переустановите систему — и чат исчезнет навсегда.',
        'Пересылать нельзя. Снимки и запись экрана для этого окна заблокированы.',
      ],
      startCopy: `Чат будет только на этом компьютере и на одном устройстве собеседника. Его не будет ни на телефоне, ни на ${site}, и после выхода из аккаунта его не восстановить.`,
      requestCopy:
        'Он откроется только на этом компьютере. Ни на телефоне, ни на других устройствах его не будет.',
      phoneOnly: 'Только на этом компьютере',
      unavailable: 'В этой версии приложения секретных чатов нет — обновите Velmo.',
    },
    browser: {
      intro: [
        ruFirst,
        'Чат живёт только в этом браузере. Его нет ни на телефоне, ни в приложении для компьютера, ни в других браузерах.',
        'Очистите данные сайта, откройте приватное окно или выйдите из аккаунта — и чат исчезнет навсегда.',
        'Пересылать нельзя. Браузер не может запретить снимки экрана — уйдите с вкладки, и чат скроется.',
      ],
      startCopy:
        'Чат будет только в этом браузере и на одном устройстве собеседника. Очистка данных сайта, приватный режим или выход из аккаунта сотрут его навсегда.',
      requestCopy: 'Он откроется только в этом браузере. Очистка данных сайта сотрёт его навсегда.',
      phoneOnly: 'Только в этом браузере',
      unavailable: 'В этом браузере секретных чатов нет (нужны IndexedDB и WebCrypto).',
    },
  },
  kk: {
    common: {
      title: 'Құпия чат',
      introTitle: 'Құпия чат',
      startAsk: 'Құпия чатты бастау керек пе?',
      start: 'Бастау',
      cancel: 'Бас тарту',
      waiting: '{name} өз құрылғысында қабылдағанын күтіп тұрмыз.',
      waitingOld: 'Сұхбаттасыңызда Velmo ескі нұсқасы болса, шақыру жаңартудан кейін көрінеді.',
      requestTitle: '{name} сізді құпия чатқа шақырады',
      accept: 'Қабылдау',
      decline: 'Қабылдамау',
      acceptedElsewhere: 'Бұл шақыру басқа құрылғыда қабылданып қойған.',
      elsewhere: 'Басқа құрылғыда ашық',
      elsewhereCopy: 'Құпия чат бір құрылғыда ғана болады. Оны бастаған немесе қабылдаған жерде ашыңыз.',
      closed: 'Құпия чат жабылды',
      closedByPeer: 'Сұхбаттасыңыз бұл құпия чатты жапты. Хабарламалар өшірілді.',
      closedByMe: 'Сіз бұл құпия чатты жаптыңыз. Хабарламалар өшірілді.',
      remove: 'Тізімнен алып тастау',
      close: 'Құпия чатты жабу',
      closeAsk: 'Құпия чатты жабу керек пе?',
      closeCopy: 'Хабарламалар екеуіңізде де өшіріледі, кілттер жойылады. Мұны қайтару мүмкін емес.',
      verify: 'Кілтті тексеру',
      verifyCopy:
        'Осы белгілер мен цифрларды сұхбаттасыңыздың телефонында көрініп тұрғанымен салыстырыңыз — жақсысы кездескенде немесе қоңырау кезінде. Сәйкес келсе, араларыңызда ешкім жоқ.',
      placeholder: 'Хабарлама',
      failed: 'Жіберілмеді. Қайталау үшін басыңыз.',
      deleteBoth: 'Екеуінде де жою',
      copy: 'Көшіру',
      reply: 'Жауап беру',
      photo: 'Фото',
      file: 'Файл',
      tooLarge: 'Құпия чаттағы файлдар 20 МБ-тан аспауы керек.',
      screenshot: 'Экран суреті түсірілді',
      screenshotMine: 'Сіз экранды суретке түсірдіңіз',
      downloadFailed: 'Жүктелмеді. Қайталау үшін басыңыз.',
      needDm: 'Алдымен кәдімгі хабарлама жазыңыз — құпия чат жеке чаттан басталады.',
      tooMany: 'Құпия чаттар тым көп. Ертең қайталап көріңіз.',
      section: 'Құпия чаттар',
      notOpened: 'Құпия чаттарыңыз қазір ашылмай тұр. Олар орнында: Velmo минут сайын қайталап көреді.',
    },
    computer: {
      intro: [
        kkFirst,
        `Чат тек осы компьютерде болады. Ол телефоныңызда, басқа құрылғыларда және ${site} сайтында жоқ.`,
        'Қолданбаны жойсаңыз, аккаунттан шықсаңыз немесе жүйені қайта орнатсаңыз — чат біржола жоғалады.',
        'Қайта жіберуге болмайды. Бұл терезенің экранын суретке түсіру мен жазуға тыйым салынған.',
      ],
      startCopy: `Чат тек осы компьютерде және сұхбаттасыңыздың бір құрылғысында болады. Ол телефоныңызда да, ${site} сайтында да болмайды, аккаунттан шыққан соң оны қалпына келтіру мүмкін емес.`,
      requestCopy: 'Ол тек осы компьютерде ашылады. Телефоныңызда және басқа құрылғыларда болмайды.',
      phoneOnly: 'Тек осы компьютерде',
      unavailable: 'Қолданбаның бұл нұсқасында құпия чаттар жоқ — Velmo қолданбасын жаңартыңыз.',
    },
    browser: {
      intro: [
        kkFirst,
        'Чат тек осы браузерде болады. Ол телефоныңызда, компьютер қолданбасында және басқа браузерлерде жоқ.',
        'Сайт деректерін тазаласаңыз, жеке терезені пайдалансаңыз немесе аккаунттан шықсаңыз — чат біржола жоғалады.',
        'Қайта жіберуге болмайды. Браузер экранды суретке түсіруге тыйым сала алмайды — қойындыдан шықсаңыз, чат жасырылады.',
      ],
      startCopy:
        'Чат тек осы браузерде және сұхбаттасыңыздың бір құрылғысында болады. Сайт деректерін тазалау, жеке режим немесе аккаунттан шығу оны біржола өшіреді.',
      requestCopy: 'Ол тек осы браузерде ашылады. Сайт деректерін тазалау оны біржола өшіреді.',
      phoneOnly: 'Тек осы браузерде',
      unavailable: 'Бұл браузерде құпия чаттар жоқ (IndexedDB және WebCrypto керек).',
    },
  },
}

/**
 * Gives one flat object, so that a view needn't know which text depends on the place. With `uz` in
 * a browser, `secretLanguage` gives `ru`, and the result is the Russian common texts with the
 * Russian browser ones. A language without an entry, such as `de`, gets English. The object is new
 * on each call, so as a dependency of an effect it would count as changed on every render; a
 * single string from it would not.
 */
export function secretTexts(language: string): Common & Place {
  // The rest pattern leaves `places` with just `computer` and `browser`, the two names that the
  // next line chooses between.
  const { common, ...places } = tables[secretLanguage(language)]
  // Whatever isn't the desktop app gets the browser texts, a browser on a phone included. The
  // place is spread last, so a key that stood in both parts would take its value from the place;
  // at present they share none.
  return { ...common, ...places[isDesktopApp() ? 'computer' : 'browser'] }
}

/** The texts of secret chats, which three languages share among all. */
export const useSecretTexts = () => secretTexts(useI18n().uiLanguage)
