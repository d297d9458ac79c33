import { useState } from 'react';
import { Row } from '../gallery/Row';
import { GlassInput, GlassTextarea } from './Field';
import { SearchField } from './SearchField';

function Search({ given = '' }: { readonly given?: string }) {
  const [value, setValue] = useState(given);
  return <SearchField placeholder="Search chats" value={value} onChange={setValue} />;
}

export default {
  'Text field': () => (
    <>
      <Row label="empty">
        <GlassInput aria-label="Empty" placeholder="Project name" className="w-72" />
      </Row>
      <Row label="filled">
        <GlassInput aria-label="Filled" defaultValue="Riverside school" className="w-72" />
      </Row>
      <Row label="invalid">
        <GlassInput aria-label="Invalid" aria-invalid defaultValue="Plan/A" className="w-72" />
      </Row>
      <Row label="disabled">
        <GlassInput aria-label="Disabled" disabled defaultValue="Riverside school" className="w-72" />
      </Row>
    </>
  ),
  'Search field': () => (
    <>
      <Row label="empty">
        <Search />
      </Row>
      <Row label="filled">
        <Search given="fire door" />
      </Row>
    </>
  ),
  'Text area': () => (
    <>
      <Row label="empty">
        <GlassTextarea aria-label="Empty area" placeholder="What should always hold?" className="w-96" />
      </Row>
      <Row label="invalid">
        <GlassTextarea aria-label="Invalid area" aria-invalid defaultValue="Too long" className="w-96" />
      </Row>
      <Row label="disabled">
        <GlassTextarea aria-label="Disabled area" disabled defaultValue="Walls first." className="w-96" />
      </Row>
    </>
  ),
};
