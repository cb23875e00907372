import { trustedTexts } from '../../core/trusted-types.ts';

/** Allows the parser to take texts under Trusted Types: its documents are read and never shown. */
const trustedXml = trustedTexts('createHTML', 'dravix');

/**
 * Parses a text and throws if it is no XML. The parser itself only puts an element about the error into the
 * document.
 */
export function parseXml(text: string): Document {
  const document = new DOMParser().parseFromString(trustedXml(text), 'text/xml');
  const [error] = document.getElementsByTagNameNS('*', 'parsererror');
  if (error) throw new Error(`Not XML: ${error.textContent}`);
  return document;
}

/** Elements by name, in order. A list gives several elements of one name, a record the elements inside. */
export interface Elements {
  [name: string]: string | Elements | Elements[];
}

/** A SOAP 1.1 message with one command. The command and all inside it belong to the given namespace. */
export function soapEnvelope(command: string, namespace: string, content: string | Elements): string {
  const inside = typeof content === 'string' ? escapeXml(content) : elements(content);
  return (
    '<soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/">' +
    '<soap:Body xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xmlns:xsd="http://www.w3.org/2001/XMLSchema">' +
    `<${command} xmlns="${namespace}">${inside}</${command}></soap:Body></soap:Envelope>`
  );
}

function elements(record: Elements): string {
  return Object.entries(record)
    .flatMap(([name, value]) => [value].flat().map((each) => `<${name}>${inner(each)}</${name}>`))
    .join('');
}

const inner = (value: string | Elements) => (typeof value === 'string' ? escapeXml(value) : elements(value));

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

function escapeXml(text: string): string {
  return text.replace(/[&<>]/g, (character) => ESCAPES[character]!);
}
