/** The keys of keyboards as Chromium reports them on Linux: first alone, then with Shift. */
const KEYBOARDS = {
  American: [
    "` 1 2 3 4 5 6 7 8 9 0 - = q w e r t y u i o p [ ] a s d f g h j k l ; ' \\ z x c v b n m , . /",
    '~ ! @ # $ % ^ & * ( ) _ + Q W E R T Y U I O P { } A S D F G H J K L : " | Z X C V B N M < > ?',
  ],
  French: [
    '² & é " \' ( - è _ ç à ) = a z e r t y u i o p Dead $ q s d f g h j k l m ù * w x c v b n , ; : !',
    '~ 1 2 3 4 5 6 7 8 9 0 ° + A Z E R T Y U I O P Dead £ Q S D F G H J K L M % µ W X C V B N ? . / §',
  ],
  Belgian: [
    '² & é " \' ( § è ! ç à ) - a z e r t y u i o p Dead $ q s d f g h j k l m ù µ w x c v b n , ; : =',
    '³ 1 2 3 4 5 6 7 8 9 0 ° _ A Z E R T Y U I O P Dead * Q S D F G H J K L M % £ W X C V B N ? . / +',
  ],
  German: [
    'Dead 1 2 3 4 5 6 7 8 9 0 ß Dead q w e r t z u i o p ü + a s d f g h j k l ö ä # y x c v b n m , . -',
    '° ! " § $ % & / ( ) = ? Dead Q W E R T Z U I O P Ü * A S D F G H J K L Ö Ä \' Y X C V B N M ; : _',
  ],
  Swiss: [
    "§ 1 2 3 4 5 6 7 8 9 0 ' Dead q w e r t z u i o p ü Dead a s d f g h j k l ö ä $ y x c v b n m , . -",
    '° + " * ç % & / ( ) = ? Dead Q W E R T Z U I O P è ! A S D F G H J K L é à £ Y X C V B N M ; : _',
  ],
  Spanish: [
    "º 1 2 3 4 5 6 7 8 9 0 ' ¡ q w e r t y u i o p Dead + a s d f g h j k l ñ Dead ç z x c v b n m , . -",
    'ª ! " · $ % & / ( ) = ? ¿ Q W E R T Y U I O P Dead * A S D F G H J K L Ñ Dead Ç Z X C V B N M ; : _',
  ],
  Italian: [
    "\\ 1 2 3 4 5 6 7 8 9 0 ' ì q w e r t y u i o p è + a s d f g h j k l ò à ù z x c v b n m , . -",
    '| ! " £ $ % & / ( ) = ? ^ Q W E R T Y U I O P é * A S D F G H J K L ç ° § Z X C V B N M ; : _',
  ],
  Colemak: [
    "` 1 2 3 4 5 6 7 8 9 0 - = q w f p g j l u y ; [ ] a r s t d h n e i o ' \\ z x c v b k m , . /",
    '~ ! @ # $ % ^ & * ( ) _ + Q W F P G J L U Y : { } A R S T D H N E I O " | Z X C V B K M < > ?',
  ],
  Dvorak: [
    "` 1 2 3 4 5 6 7 8 9 0 [ ] ' , . p y f g c r l / = a o e u i d h t n s - \\ ; q j k x b m w v z",
    '~ ! @ # $ % ^ & * ( ) { } " < > P Y F G C R L ? + A O E U I D H T N S _ | : Q J K X B M W V Z',
  ],
  Bépo: [
    '$ " « » ( ) @ + - / * = % b é p o è Dead v d l j z w a u i e , c t s r n m ç à y x . k \' q g h f',
    '# 1 2 3 4 5 6 7 8 9 0 ° ` B É P O È ! V D L J Z W A U I E ; C T S R N M Ç À Y X : K ? Q G H F',
  ],
  Russian: [
    'ё 1 2 3 4 5 6 7 8 9 0 - = й ц у к е н г ш щ з х ъ ф ы в а п р о л д ж э \\ я ч с м и т ь б ю .',
    'Ё ! " № ; % : ? * ( ) _ + Й Ц У К Е Н Г Ш Щ З Х Ъ Ф Ы В А П Р О Л Д Ж Э / Я Ч С М И Т Ь Б Ю ,',
  ],
  Greek: [
    "` 1 2 3 4 5 6 7 8 9 0 - = ; ς ε ρ τ υ θ ι ο π [ ] α σ δ φ γ η ξ κ λ Dead ' \\ ζ χ ψ ω β ν μ , . /",
    '~ ! @ # $ % ^ & * ( ) _ + : Σ Ε Ρ Τ Υ Θ Ι Ο Π { } Α Σ Δ Φ Γ Η Ξ Κ Λ Dead " | Ζ Χ Ψ Ω Β Ν Μ < > ?',
  ],
  Hebrew: [
    "; 1 2 3 4 5 6 7 8 9 0 - = / ' ק ר א ט ו ן ם פ ] [ ש ד ג כ ע י ח ל ך ף , \\ ז ס ב ה נ מ צ ת ץ .",
    '~ ! @ # $ % ^ & * ) ( _ + Q W E R T Y U I O P } { A S D F G H J K L : " | Z X C V B N M > < ?',
  ],
  Arabic: [
    'ذ 1 2 3 4 5 6 7 8 9 0 - = ض ص ث ق ف غ ع ه خ ح ج د ش س ي ب ل ا ت ن م ك ط \\ ئ ء ؤ ر ﻻ ى ة و ز ظ',
    'ّ ! @ # $ % ^ & * ) ( _ + َ ً ُ ٌ ﻹ إ ` ÷ × ؛ < > ِ ٍ ] [ ﻷ أ ـ ، / : " … ~ ْ } { ﻵ آ \' , . ؟',
  ],
}

const CODES = (
  'Backquote Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal ' +
  'KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight ' +
  'KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backslash ' +
  'KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash'
).split(' ')

export type Keyboard = keyof typeof KEYBOARDS
export const KEYBOARD_NAMES = Object.keys(KEYBOARDS) as Keyboard[]

/** Every key of a keyboard, pressed with Control. */
export function pressesOf(keyboard: Keyboard, shiftKey = false) {
  const keys = KEYBOARDS[keyboard][shiftKey ? 1 : 0]!.split(' ')
  return CODES.map((code, index) => {
    return { key: keys[index]!, code, shiftKey, ctrlKey: true, metaKey: false, altKey: false }
  })
}
