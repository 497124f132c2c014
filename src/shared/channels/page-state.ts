import type {
  DamagedRecord,
  KeptPageState,
  PageStateAnswer,
  PageStateChange,
  SharedText,
} from '../page-state/types.ts'
import { push, request } from './define.ts'

/** What a page must not lose: main keeps it as it keeps saved files. */
export const pageStateChannels = {
  'kelvo:openPageState': request<() => KeptPageState>(0),
  'kelvo:readPageState': request<(key: string) => string | null>(1),
  /** Answers when the text is safely on disk. Without a change the key is forgotten. */
  'kelvo:changePageState':
    request<(key: string, change: PageStateChange | null) => PageStateAnswer>(2),
  /** Takes a shared text from `before` to `after`, unless it isn't `before` any more. Answers what it is. */
  'kelvo:changeSharedText':
    request<(key: string, before: string | null, after: string | null) => string | null>(3),
  /** Another window changed it. */
  'kelvo:sharedTextChanged': push<SharedText>(),
  /** Since this start, as far as their files still lie aside. */
  'kelvo:listDamagedRecords': request<() => DamagedRecord[]>(0),
  'kelvo:recordDamaged': push<void>(),
  /** Why shared texts are in memory alone, told again with every try to write them; null once they are on disk. */
  'kelvo:pageStateProblem': push<string | null>(),
}
