/*
 * Gives the page a frozen `orderPreviewApi` over the shell's transport.
 */
import { makeOrderPreviewApi } from '../shared/channels/orderPreviewWindow'

Object.defineProperty(globalThis, 'orderPreviewApi', { value: Object.freeze(makeOrderPreviewApi(shell.transport)) })
