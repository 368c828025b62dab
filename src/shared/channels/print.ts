/*
 * Declares the channels that carry print and Kindle jobs: counting pages and publishing wait for a
 * result, while the messages hand over a job and get no answer.
 */
import type { PrintJob, PublishPrintResult } from '../print/job'
import type { KindleJob, PublishResult } from '../publish/bookPackage'
import { message, request } from './kinds'

export const requests = {
  printProofOpen: request<() => boolean>(),
  countPages: request<(job: PrintJob) => number>(),
  publishPrint: request<(job: PrintJob) => PublishPrintResult>(),
  publishKindle: request<(job: KindleJob) => PublishResult>(),
}

export const messages = {
  openPrintProof: message<(job: PrintJob) => void>(),
  refreshPrintProof: message<(job: PrintJob) => void>(),
  openLocalPrint: message<(job: PrintJob) => void>(),
}
