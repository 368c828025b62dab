/*
 * Answers a worker's calls with the functions of `draftWork`.
 */
import { draftWork } from '../../core/draft/draftWork'
import { serveCalls } from '../../core/workers'

serveCalls(draftWork)
