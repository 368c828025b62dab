import { message, request, type Unbuilt } from './kinds'

export const requests = {
  'print-proof-open': request<Unbuilt>(),
  'count-pages': request<Unbuilt>(),
  'publish-print': request<Unbuilt>(),
  'publish-kindle': request<Unbuilt>(),
}

export const messages = {
  'open-print-proof': message<Unbuilt>(),
  'refresh-print-proof': message<Unbuilt>(),
  'open-local-print': message<Unbuilt>(),
}
