import type { MailRequest } from '../mail/actions.ts'
import type {
  MailActionResult,
  MailListOptions,
  MailListResult,
  MailStatus,
  MailSyncOptions,
  MailSyncResult,
  MailThread,
} from '../mail/types.ts'
import { type Envelope, request } from './define.ts'

export const mailChannels = {
  'kelvo:mailStatus': request<() => MailStatus>(0),
  'kelvo:mailList': request<(options?: MailListOptions) => MailListResult>(1),
  'kelvo:mailThread': request<(id: string) => Envelope<{ thread: MailThread }>>(1),
  'kelvo:mailAction': request<(...asked: MailRequest) => MailActionResult>(2),
  'kelvo:mailSync': request<(options?: MailSyncOptions) => MailSyncResult>(1),
}
