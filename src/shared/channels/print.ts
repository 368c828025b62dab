import type { PrintJob, PublishPrintResult } from '../print/job'
import type { KindleJob, PublishResult } from '../publish/bookPackage'
import { message, request } from './kinds'

export const requests = {
  'print-proof-open': request<() => boolean>(),
  'count-pages': request<(job: PrintJob) => number>(),
  'publish-print': request<(job: PrintJob) => PublishPrintResult>(),
  'publish-kindle': request<(job: KindleJob) => PublishResult>(),
}

export const messages = {
  'open-print-proof': message<(job: PrintJob) => void>(),
  'refresh-print-proof': message<(job: PrintJob) => void>(),
  'open-local-print': message<(job: PrintJob) => void>(),
}
