import { reviewWork } from '../../core/word/reviewWork'
import { serveCalls } from '../../core/workers'

serveCalls(reviewWork)
