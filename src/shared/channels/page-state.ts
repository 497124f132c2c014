import type {
  DamagedRecord,
  KeptPageState,
  PageStateAnswer,
  PageStateChange,
  SharedText,
} from '../page-state/types.ts'
import { push, request } from './define.ts'

/** What a page must not lose: the main process writes it as carefully as saved files. */
export const pageStateChannels = {
  'kelvo:openPageState': request<() => KeptPageState>(0),
  'kelvo:readPageState': request<(key: string) => string | null>(1),
  /** Answers when the text is safely on disk. Without a change the key is forgotten. */
  'kelvo:changePageState':
    request<(key: string, change: PageStateChange | null) => PageStateAnswer>(2),
  /** Sets a shared text to `after` if it is still `before`. Answers the text as it is then. */
  'kelvo:changeSharedText':
    request<(key: string, before: string | null, after: string | null) => string | null>(3),
  /** Another window changed a shared text. */
  'kelvo:sharedTextChanged': push<SharedText>(),
  /** The records found damaged since the app's start, while their files still lie aside. */
  'kelvo:listDamagedRecords': request<() => DamagedRecord[]>(0),
  'kelvo:recordDamaged': push<void>(),
  /** Why shared texts can't be written, told after each failed try; null once all are on disk. */
  'kelvo:pageStateProblem': push<string | null>(),
}
