import type { BookMeta } from './details'

export const ALL_RIGHTS_NOTICE =
  'All rights reserved. No part of this publication may be reproduced, distributed, or transmitted in any form or by any means, including photocopying, recording, or other electronic or mechanical methods, without the prior written permission of the publisher, except for brief quotations in reviews and certain other noncommercial uses permitted by copyright law.'

export const PUBLIC_DOMAIN_NOTICE =
  'The text of this work is in the public domain and may be freely reproduced. The design, typesetting and any new material in this edition may not be reproduced, distributed, or transmitted in any form without the prior written permission of the publisher, except for brief quotations in reviews and other noncommercial uses permitted by copyright law.'

export const PUBLIC_DOMAIN_HELP =
  'Public domain: Amazon KDP lists a public-domain book only when this edition adds something of its own (annotations, illustrations, a translation, an introduction) and requires that the public-domain content be declared when the book is set up on KDP; the copyright page says the text is public domain and the edition is the publisher’s.'

const THIS_EDITION =
  'The text of this work is in the public domain. This edition, including its design, typesetting and any new material,'

type Rights = Partial<Pick<BookMeta, 'year' | 'author' | 'publisher' | 'publicDomain'>>

function joined(...parts: (string | undefined)[]): string {
  return parts
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(' ')
}

/** The copyright line and the statement of rights. */
export function copyrightLines({ year, author, publisher, publicDomain }: Rights) {
  if (!publicDomain) return { copyright: joined('Copyright ©', year, author), rights: ALL_RIGHTS_NOTICE }
  // The claim covers the edition, so the publisher comes first and the author steps in only when
  // the publisher is blank. 2025 with Press gives '© 2025 Press.', and with neither year nor name
  // the sentence ends in words instead.
  const claim = joined(year, publisher?.trim() || author)
  return { copyright: `${THIS_EDITION} ${claim ? `© ${claim}` : 'is the publisher’s'}.`, rights: PUBLIC_DOMAIN_NOTICE }
}
