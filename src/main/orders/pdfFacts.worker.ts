// Reading a long book's PDF takes up to a second, during which the main process must go on saving.

import { readPdfFacts } from '../../core/orders/pdfFacts'
import { serveCalls } from '../../core/workers'

serveCalls({ readPdfFacts })
